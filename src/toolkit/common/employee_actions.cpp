#include "toolkit/common/employee_actions.h"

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
