#include "core/payroll/events/stopped_holidays.h"

#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/call_outs.h"
#include "core/payroll/events/period_hours.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/calendar.h"

#include <algorithm>
#include <map>

namespace ravo {
namespace {

struct JourDit {
    double heures = 0;
    bool commePrevu = true;
};

std::map<DayNumber, JourDit> joursDits(ContexteEvaluation& contexte,
                                       std::span<const F_GHRSAL> evenements)
{
    std::map<DayNumber, JourDit> dits;
    for (const F_GHRSAL& e : evenements) {
        if (isCancelled(e) || !countsAsWork(contexte, e) || estUneIntervention(e))
            continue;
        JourDit& jour = dits[e.EV_PeriodeDebut];
        jour.heures += valeurEvenement(e);
        jour.commePrevu &= estCommePrevu(e);
    }
    return dits;
}

bool estExplique(ContexteEvaluation& contexte, std::span<const F_GHRSAL> evenements, DayNumber jour)
{
    return std::ranges::any_of(evenements, [&](const F_GHRSAL& e) {
        return !isCancelled(e) && contient({e.EV_PeriodeDebut, e.EV_PeriodeFin}, jour) &&
               (estUneAbsence(*contexte.donnees, e) || estPayeeCommeTravail(*contexte.donnees, e));
    });
}

} // namespace

void chomeLesFeriesArretes(ContexteEvaluation& contexte, HeuresPrevues& prevues,
                           std::span<const F_GHRSAL> evenements)
{
    constexpr double negligible = 0.005;
    const std::map<DayNumber, JourDit> dits = joursDits(contexte, evenements);
    const auto isMovedWork = [&](const auto& dit) {
        return dit.second.heures > negligible &&
               prevues(dit.first, HeuresPrevues::CommeLesAutresJours) <= 0;
    };
    for (const auto& [jour, dit] : dits) {
        if (dit.commePrevu || std::abs(dit.heures) > negligible || !prevues.estFerieTravaille(jour))
            continue;
        const auto first = dits.lower_bound(DonneLundiDeLaSemaine(jour));
        const auto last = dits.upper_bound(DonneDimancheDeLaSemaine(jour));
        if (std::none_of(first, last, isMovedWork) && !estExplique(contexte, evenements, jour))
            prevues.arrete(jour);
    }
}

} // namespace ravo
