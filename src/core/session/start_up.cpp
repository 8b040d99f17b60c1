#include "core/session/start_up.h"

#include <utility>
#include <vector>

namespace ravo {

namespace {

std::vector<AtStartUp::Action>& waiting()
{
    static std::vector<AtStartUp::Action> actions;
    return actions;
}

} // namespace

AtStartUp::AtStartUp(Action action)
{
    waiting().push_back(action);
}

void AtStartUp::run()
{
    for (const Action action : std::exchange(waiting(), {}))
        action();
}

} // namespace ravo
