#include "features/time/parameters/planning_changes.h"

#include "core/payroll/events/time_generation.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"

namespace ravo {

void annoncePlanningsGeneres()
{
    if (quelquUnADesJoursGeneres())
        MAIN_AfficheBoite(Boite::Information, programText(u"TPSGEN"));
}

} // namespace ravo
