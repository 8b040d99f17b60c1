#include "toolkit/common/standard_plan.h"

#include "core/platform/switches.h"
#include "core/runtime/calendar.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/run_mode.h"
#include "toolkit/screens/standard/standard_context.h"

namespace ravo {
namespace {

constexpr int messageCommandeImpossible = 327;
constexpr int messageEnregistrementImpossible = 337;

} // namespace

bool maintenanceDuPlan()
{
    return ParametrePresent(u"/PPK");
}

bool planEnLectureSeule()
{
    return modeExecution() == ModeExecution::PlanStandard && !maintenanceDuPlan();
}

bool requirePlanModifiable()
{
    if (planEnLectureSeule())
        MAIN_AfficheMessage(Boite::Information, messageCommandeImpossible);
    return !planEnLectureSeule();
}

Check refuseDansLePlan(CommandCall& call)
{
    if (call.command == Commande::Fermer)
        return Check::Skip;
    MAIN_AfficheMessage(Boite::Information, messageEnregistrementImpossible);
    return call.stay();
}

void reportFlagNotWritten()
{
    MAIN_AfficheBoite(Boite::Fiche, programText(u"FSSECR"), programText(u"FSSREF"));
}

void dateLaModification(Day& modification, Day& effet)
{
    if (maintenanceDuPlan())
        effet = modification;
    modification = DonneDateDuJour();
}

} // namespace ravo
