#include "core/payroll/events/hours_paid_as_work.h"

#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/clocked_hours.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/known_absences.h"
#include "core/payroll/events/known_stoppages.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/payroll/events/worked_while_away.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"

#include <algorithm>

namespace ravo {
namespace {

std::vector<DayNumber> joursDAccident(DonneesDePaie& donnees, std::span<const F_GHRSAL> evenements)
{
    std::vector<F_GHRSAL> arrets(evenements.begin(), evenements.end());
    std::erase_if(arrets, [&](const F_GHRSAL& e) {
        const F_GHR* nature = donnees.nature(e.NE_CodeNature);
        return isCancelled(e) || !nature || nature->NE_ArretsDeTravail == 0 ||
               valeurEvenement(e) < 0;
    });
    std::vector<DayNumber> jours;
    for (const F_GHRSAL& e : arrets) {
        const DayNumber veille = addDays(e.EV_PeriodeDebut, -1);
        if (causeDeLArret(donnees, motifDeLArret(donnees, e)) == CauseDArret::AccidentDuTravail &&
            std::ranges::none_of(arrets, [=](const F_GHRSAL& autre) {
                return contient({autre.EV_PeriodeDebut, autre.EV_PeriodeFin}, veille);
            }))
            jours.push_back(veille);
    }
    return jours;
}

// How much of the day lies within the daily rest that follows a call-out, which began before it.
double heuresDeRepos(ContexteEvaluation& contexte, const HeuresPrevues& prevues, DayNumber jour,
                     PostesConnus connus)
{
    constexpr int hour = 60, dailyRest = 11 * hour, debutSansHoraires = 6 * hour;
    const THorairesJour horaires = prevues.horairesDuModele(jour);
    const int debut =
        horaires.DebutTrav == horaires.FinTrav ? debutSansHoraires : int(horaires.DebutTrav);
    int repos = 0;
    for (const F_GHRSAL& e : evenementsConnus(contexte, {addDays(jour, -1), jour}, connus)) {
        const int avant = e.EV_PeriodeDebut < jour ? MinutesInADay : 0;
        if (!isCancelled(e) && estUneIntervention(e) && valeurEvenement(e) > 0 &&
            debutEnMinutes(e) - avant < debut)
            repos = std::max(repos, finEnMinutes(e) - avant + dailyRest - debut);
    }
    return double(repos) / hour;
}

} // namespace

HeuresAilleurs ailleursLe(const AilleursParJour& heures, DayNumber jour)
{
    const auto siennes = heures.find(jour);
    return siennes == heures.end() ? HeuresAilleurs() : siennes->second;
}

AilleursParJour heuresPayeesCommeTravail(ContexteEvaluation& contexte,
                                         std::vector<F_GHRSAL> evenements, PostesConnus connus,
                                         Formation formation)
{
    std::ranges::stable_sort(evenements, {}, [](const F_GHRSAL& e) { return e.IdGHrSal.get(); });
    AilleursParJour heures;
    for (const F_GHRSAL& e : evenements) {
        const F_GHR* nature = contexte.donnees->nature(e.NE_CodeNature);
        if (isCancelled(e) || !nature || !estPayeeCommeTravail(*contexte.donnees, *nature))
            continue;
        const bool isLeftOut = formation == Formation::Omise &&
                               nature->NE_BaseDeCalcul.test(OptionNature::AbsenceDeFormation);
        const bool isTyped = e.CT_Nombre.isTyped();
        const DayNumber connuesLe = heuresConnuesLe(contexte, connus);
        const HeuresPrevues prevues(contexte, {e.EV_PeriodeDebut, e.EV_PeriodeFin});
        for (const auto& [jour, payees] : heuresPayeesDesJours(contexte, e, connus)) {
            const double duJour = prevues(jour);
            if (duJour <= 0)
                continue;
            const double siennes =
                isTyped
                    ? std::min(duJour, payees)
                    : std::max(0.0, duJour - heuresFaitesDansLaJournee(contexte, jour, connuesLe));
            HeuresAilleurs& ailleurs = heures[jour];
            if (isLeftOut) {
                ailleurs.heures = std::min(ailleurs.heures, std::max(0.0, duJour - siennes));
                continue;
            }
            ailleurs.tapees += isTyped ? payees : 0;
            ailleurs.heures += siennes;
            ailleurs.repos =
                std::min(ailleurs.heures, heuresDeRepos(contexte, prevues, jour, connus));
        }
    }
    return heures;
}

AilleursParJour heuresPayeesAilleurs(ContexteEvaluation& contexte,
                                     const std::vector<F_GHRSAL>& evenements, PostesConnus connus)
{
    constexpr double hoursOfADay = 24;
    AilleursParJour heures = heuresPayeesCommeTravail(contexte, evenements, connus);
    for (const DayNumber jour : joursDAccident(*contexte.donnees, evenements))
        heures[jour] = {.heures = hoursOfADay, .accident = true};
    return heures;
}

double heuresEnPlusDuTravail(const HeuresPrevues& prevues, DayNumber jour,
                             const HeuresAilleurs& ailleurs, double faites)
{
    constexpr double minutes = 60;
    const double manque = prevues.employe(jour) - faites;
    if (manque <= NegligibleAbsence)
        return 0;
    const THorairesJour horaires = prevues.jourModele(jour).horaires;
    const int duree = horaires.FinTrav - horaires.DebutTrav +
                      (horaires.FinTrav < horaires.DebutTrav ? MinutesInADay : 0);
    const bool fits = !prevues.selonLeContrat(jour) && faites + ailleurs.tapees <= duree / minutes;
    return std::max(std::min(ailleurs.heures, manque), fits ? ailleurs.tapees : 0);
}

} // namespace ravo
