#include "features/time/parameters/planning_changes.h"

#include "core/datamodel/helpers/any_record.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/events/time_generation.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"

namespace ravo {

void annoncePlanningsGeneres()
{
    if (quelquUnADesJoursGeneres())
        MAIN_AfficheBoite(Boite::Information, programText(u"TPSGEN"));
}

bool desMoisSontPayes()
{
    return anyRecord<F_RENSSAL>(
        [](const F_RENSSAL& fiche) { return fiche.FP_Salaire_.DateDeCloture != 0; });
}

} // namespace ravo
