#include "toolkit/common/employee_actions.h"

#include "core/database/company/bases.h"
#include "core/datamodel/employee/full_name.h"
#include "core/forms/marks/marked_set.h"
#include "core/runtime/texts.h"

#include <map>

namespace ravo {
namespace {

std::map<int, EmployeeAction>& actions()
{
    static std::map<int, EmployeeAction> registered;
    return registered;
}

std::function<void(int)> watcher;

} // namespace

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

void registerEmployeeAction(int action, EmployeeAction run)
{
    actions()[action] = std::move(run);
    if (watcher)
        watcher(action);
}

void watchEmployeeActions(std::function<void(int)> registered)
{
    watcher = std::move(registered);
    for (const auto& [action, run] : actions())
        watcher(action);
}

const EmployeeAction* findEmployeeAction(int action)
{
    const auto found = actions().find(action);
    return found == actions().end() ? nullptr : &found->second;
}

} // namespace ravo
