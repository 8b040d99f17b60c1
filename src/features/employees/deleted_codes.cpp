#include "features/employees/deleted_codes.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/links/references.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "toolkit/screens/standard/clashes.h"

namespace ravo {

bool codesExist(const F_RENSSAL& fiche, const F_RENSSAL& before, TMDIChildDeBase& ecran)
{
    Database& company = *databaseOf();
    // His units and his model are known by the short record that copies them.
    F_SAL salarie, salarieAvant;
    CopieFichePersonnelVersSalarie(salarie, fiche);
    CopieFichePersonnelVersSalarie(salarieAvant, before);
    std::optional<QString> lost = lostCode(
        company, {F_RENSSAL::table(), FicheVisee(fiche).buffer, FicheVisee(before).buffer}, ecran);
    if (!lost)
        lost = lostCode(company, {F_SAL::table(), recordBytes(salarie), recordBytes(salarieAvant)},
                        ecran);
    if (lost)
        tellLostCode(*lost);
    return !lost;
}

} // namespace ravo
