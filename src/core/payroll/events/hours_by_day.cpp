#include "core/payroll/events/hours_by_day.h"

#include "core/datamodel/tables/categories.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/entered_extra_hours.h"
#include "core/payroll/events/hourly_days.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/hours_paid_as_work.h"
#include "core/payroll/events/known_absences.h"
#include "core/payroll/events/stopped_holidays.h"
#include "core/payroll/events/usual_days.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"

#include <algorithm>
#include <ranges>
#include <set>

namespace ravo {

// Of the weeks in which he worked here, or was to, all are clocked.
bool sontPointes(ContexteEvaluation& contexte, Periode jours, PostesConnus connus)
{
    const auto planning = planningConnu(contexte, connus);
    if (jours.debut == 0 || jours.fin < jours.debut)
        return false;
    const Periode semaines{DonneLundiDeLaSemaine(jours.debut), DonneDimancheDeLaSemaine(jours.fin)};
    std::set<DayNumber> pointees;
    bool areKnown = false;
    for (const F_GHRSAL& e : evenementsConnus(contexte, semaines, connus)) {
        const F_GHR* nature = contexte.donnees->nature(e.NE_CodeNature);
        if (!nature || !nature->NE_BaseDeCalcul.test(OptionNature::BaseHeuresSup) ||
            !e.EV_FlagsControl.test(EtatEvenement::Importe) || isCancelled(e))
            continue;
        pointees.insert(DonneLundiDeLaSemaine(e.EV_PeriodeDebut));
        areKnown |= contient(jours, e.EV_PeriodeDebut);
    }
    if (pointees.empty())
        return false;
    // A month of an intermittent contract may have no work, or its clock comes later: nobody knows.
    const int weeks = (daysBetween(semaines.debut, semaines.fin) + 1) / DaysInAWeek;
    if (!areKnown && int(pointees.size()) < weeks && estIntermittent(*contexte.fiche))
        return false;
    // No clock knows a week of training.
    const AilleursParJour ailleurs =
        heuresPayeesCommeTravail(contexte, evenementsConnus(contexte, jours, connus), connus);
    return std::ranges::all_of(postesTravailles(contexte, jours, connus), [&](const Poste& poste) {
        return pointees.contains(DonneLundiDeLaSemaine(poste.jour)) ||
               ailleurs.contains(poste.jour);
    });
}

HeuresParJour heuresFaites(ContexteEvaluation& contexte, Periode jours, PostesConnus connus)
{
    const auto planning = planningConnu(contexte, connus);
    HeuresParJour travaillees;
    std::vector<Poste> postes = postesTravailles(contexte, jours, connus);
    std::ranges::copy(postesPayesChezLui(contexte, jours, postes, connus),
                      std::back_inserter(postes));
    for (const Poste& poste : postes)
        travaillees[poste.jour] += poste.heures;
    for (const auto& [jour, heures] : heuresEnPlusDesAutresJours(contexte, jours, connus))
        travaillees[jour] -= heures;
    std::erase_if(travaillees, [](const auto& jour) { return jour.second == 0; });
    const Periode semaines{DonneLundiDeLaSemaine(jours.debut), DonneDimancheDeLaSemaine(jours.fin)};
    HeuresPrevues prevues(contexte, {semaines.debut, addDays(semaines.fin, 1)});
    chomeLesFeriesArretes(contexte, prevues, evenementsConnus(contexte, semaines, connus));
    const std::vector<F_GHRSAL> dites = evenementsConnus(contexte, jours, connus);
    const JoursALHeure alHeure(contexte, dites, jours, connus);
    HeuresParJour heures;
    for (const DayNumber jour : joursDe(jours)) {
        // Some hours of work on a public holiday leave him what it took of the others.
        const auto siennes = travaillees.find(jour);
        const double faites = siennes == travaillees.end() ? 0 : siennes->second;
        heures[jour] = std::max(faites, heuresDuFerieDu(contexte, prevues, alHeure, jour, connus)) +
                       heuresDeNuitFeriees(contexte, prevues, jour, faites, connus);
    }
    return heures;
}

HeuresParJour toutesSesHeures(ContexteEvaluation& contexte, Periode jours, PostesConnus connus)
{
    const auto planning = planningConnu(contexte, connus);
    HeuresParJour heures = heuresFaites(contexte, jours, connus);
    for (const HeuresParJour& saisies : {heuresEnPlusDesAutresJours(contexte, jours, connus),
                                         heuresSupHorsDuPointage(contexte, jours, connus)}) {
        for (const auto& [jour, enPlus] : saisies)
            heures[jour] += enPlus;
    }
    return heures;
}

double heuresPrevuesAuTravail(ContexteEvaluation& contexte, Periode jours)
{
    const HeuresPrevues prevues(contexte, jours);
    double heures = somme(heuresFaites(contexte, jours, PostesConnus::CommePrevu));
    const auto connus = evenementsConnus(contexte, jours, PostesConnus::Aujourdhui);
    for (const auto& [jour, absence] : absencesParJour(contexte, connus, jours))
        heures -= absence.heures + absence.conge * prevues.employe(jour);
    return heures;
}

double somme(const HeuresParJour& heures)
{
    double toutes = 0;
    for (const double duJour : std::views::values(heures))
        toutes += duJour;
    return toutes;
}

} // namespace ravo
