#include "core/payroll/employees/missing_values.h"

#include "core/datamodel/employee/civility.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/runtime/texts.h"

namespace ravo {

QStringList manqueALaFiche(const F_RENSSAL& fiche)
{
    constexpr int virement = 0;
    QStringList missing;
    if (fiche.FP_Salaire_.ModeDePayement == virement &&
        fiche.FP_Banque_.Sal_[0].Code_Banque.isBlank())
        missing << programText(u"SAIBQE");
    if (fiche.FP_Adr_.CodePostal.isBlank())
        missing << programText(u"SAIADR");
    if (departementDeNaissance(fiche).isEmpty())
        missing << programText(u"SAIDPT");
    if (fiche.FP_DAS_.CodeINSEE.isBlank())
        missing << programText(u"SAIPCS");
    return missing;
}

} // namespace ravo
