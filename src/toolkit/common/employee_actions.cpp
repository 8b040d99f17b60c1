#include "toolkit/common/employee_actions.h"

#include <map>

namespace ravo {
namespace {

struct Registered {
    EmployeeAction run;
    std::function<bool()> useful;
};

std::map<int, Registered>& actions()
{
    static std::map<int, Registered> registered;
    return registered;
}

std::function<void(int)> watcher;

} // namespace

void registerEmployeeAction(int action, EmployeeAction run, std::function<bool()> useful)
{
    actions()[action] = {std::move(run), std::move(useful)};
    if (watcher)
        watcher(action);
}

void watchEmployeeActions(std::function<void(int)> registered)
{
    watcher = std::move(registered);
    for (const auto& [action, registration] : actions())
        watcher(action);
}

const EmployeeAction* findEmployeeAction(int action)
{
    const auto found = actions().find(action);
    return found == actions().end() ? nullptr : &found->second.run;
}

bool isEmployeeActionOffered(int action)
{
    const auto found = actions().find(action);
    return found != actions().end() && (!found->second.useful || found->second.useful());
}

} // namespace ravo
