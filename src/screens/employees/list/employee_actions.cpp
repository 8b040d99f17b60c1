#include "screens/employees/list/employee_actions.h"

#include "screens/employees/list/list_kinds.h"

#include <map>

namespace ravo {
namespace {

std::map<int, EmployeeAction>& actions()
{
    static std::map<int, EmployeeAction> registered;
    return registered;
}

} // namespace

void registerEmployeeAction(int action, EmployeeAction run)
{
    actions()[action] = std::move(run);
    offerListsOf(action);
}

const EmployeeAction* findEmployeeAction(int action)
{
    const auto found = actions().find(action);
    return found == actions().end() ? nullptr : &found->second;
}

} // namespace ravo
