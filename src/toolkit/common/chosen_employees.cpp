#include "toolkit/common/chosen_employees.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/full_name.h"
#include "core/runtime/texts.h"

namespace ravo {

EnsembleMarques salariesDe(const DemandeSalarie& demande)
{
    if (SELECT_Compte(demande.marques) != 0)
        return *demande.marques;
    EnsembleMarques his;
    his.add(demande.salarie.recordNumber());
    return his;
}

QString designationDe(const EnsembleMarques& salaries)
{
    const auto salarie = openFile<F_SAL>();
    return salaries.count() == 1 && found(readRecord(salarie, salaries.positions().front()))
               ? identiteSalarie(salarie)
               : programText(u"PRESAL").arg(salaries.count());
}

} // namespace ravo
