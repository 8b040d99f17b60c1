#include "core/payroll/events/stopped_holidays.h"

#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/call_outs.h"
#include "core/payroll/events/company_calendar.h"
#include "core/payroll/events/known_absences.h"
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

// Worked on which day off in its place; 0 for one that stood still.
std::vector<FerieDeplace> feriesSansTravail(ContexteEvaluation& contexte,
                                            const HeuresPrevues& prevues,
                                            std::span<const F_GHRSAL> evenements)
{
    constexpr double negligible = 0.005;
    const std::map<DayNumber, JourDit> dits = joursDits(contexte, evenements);
    const auto isMovedWork = [&](const auto& dit) {
        return dit.second.heures > negligible &&
               prevues(dit.first, HeuresPrevues::CommeLesAutresJours) <= 0;
    };
    std::vector<FerieDeplace> feries;
    for (const auto& [jour, dit] : dits) {
        if (dit.commePrevu || std::abs(dit.heures) > negligible ||
            !prevues.estFerieTravaille(jour) || estExplique(contexte, evenements, jour))
            continue;
        const auto last = dits.upper_bound(DonneDimancheDeLaSemaine(jour));
        const auto moved =
            std::find_if(dits.lower_bound(DonneLundiDeLaSemaine(jour)), last, isMovedWork);
        feries.push_back(
            {jour, moved == last || estLePremierMai(jour) ? DayNumber(0) : moved->first});
    }
    return feries;
}

} // namespace

void chomeLesFeriesArretes(ContexteEvaluation& contexte, HeuresPrevues& prevues,
                           std::span<const F_GHRSAL> evenements)
{
    for (const FerieDeplace& ferie : feriesSansTravail(contexte, prevues, evenements)) {
        if (ferie.travaille == 0)
            prevues.arrete(ferie.jour);
    }
}

std::vector<FerieDeplace> feriesDeplaces(ContexteEvaluation& contexte, Periode jours)
{
    const Periode semaines{DonneLundiDeLaSemaine(jours.debut), DonneDimancheDeLaSemaine(jours.fin)};
    const std::vector<F_GHRSAL> evenements =
        evenementsConnus(contexte, semaines, PostesConnus::Aujourdhui);
    if (std::ranges::all_of(evenements, estCommePrevu))
        return {};
    std::vector<FerieDeplace> feries =
        feriesSansTravail(contexte, HeuresPrevues(contexte, semaines), evenements);
    std::erase_if(feries, [=](const FerieDeplace& ferie) {
        return ferie.travaille == 0 || !contient(jours, ferie.jour);
    });
    return feries;
}

} // namespace ravo
