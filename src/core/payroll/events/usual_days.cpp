#include "core/payroll/events/usual_days.h"

#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/stays.h"
#include "core/payroll/events/hourly_days.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/known_absences.h"
#include "core/payroll/events/period_hours.h"
#include "core/payroll/events/planned_hours.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"

#include <algorithm>
#include <map>
#include <set>

namespace ravo {
namespace {

constexpr double negligible = 0.005;

bool prendDesJours(ContexteEvaluation& contexte, const F_GHRSAL& e)
{
    return !isCancelled(e) &&
           (estUneAbsence(*contexte.donnees, e) || estPayeeCommeTravail(*contexte.donnees, e));
}

// What was told of his work, by day, and the days on which something else kept him from it. A month
// of which nothing is told says nothing of his weeks.
struct JoursConnus {
    std::map<DayNumber, double> heures;
    std::set<DayNumber> mois, absences;
};
JoursConnus joursConnus(ContexteEvaluation& contexte, Periode jours, PostesConnus connus)
{
    JoursConnus siens;
    for (const F_GHRSAL& e : evenementsConnus(contexte, jours, connus)) {
        if (prendDesJours(contexte, e)) {
            for (const DayNumber jour : joursDe({std::max(jours.debut, e.EV_PeriodeDebut.get()),
                                                 std::min(jours.fin, e.EV_PeriodeFin.get())}))
                siens.absences.insert(jour);
        } else if (countsAsWork(contexte, e) && !isCancelled(e) && !estCommePrevu(e) &&
                   !estUneIntervention(e)) {
            siens.heures[e.EV_PeriodeDebut] += valeurEvenement(e);
            siens.mois.insert(DonneDebutDeMois(e.EV_PeriodeDebut));
        }
    }
    return siens;
}

// Those that he usually has on that weekday. Nothing after its month tells it: a payslip that is
// made in time knows as much as a later one.
double heuresHabituelles(ContexteEvaluation& contexte, DayNumber jour, PostesConnus connus)
{
    constexpr int weeks = 4;
    const Periode autour{addDays(jour, -weeks * DaysInAWeek),
                         std::min(addDays(jour, weeks * DaysInAWeek), DonneFinDeMois(jour))};
    const HeuresPrevues prevues(contexte, autour);
    const std::vector<TPresenceSociete> presences = presencesDe(*contexte.fiche, autour);
    const JoursConnus siens =
        joursConnus(contexte, {DonneDebutDeMois(autour.debut), autour.fin}, connus);
    std::vector<double> heures;
    std::size_t libres = 0;
    for (DayNumber autre = autour.debut; autre <= autour.fin; autre = addDays(autre, DaysInAWeek)) {
        if (autre == jour || prevues.estFerieChome(autre) || siens.absences.contains(autre) ||
            !siens.mois.contains(DonneDebutDeMois(autre)) ||
            std::ranges::none_of(presences, [=](const TPresenceSociete& presence) {
                return estPresent(presence, autre);
            }))
            continue;
        const auto siennes = siens.heures.find(autre);
        if (siennes != siens.heures.end() && siennes->second > negligible)
            heures.push_back(siennes->second);
        else
            ++libres;
    }
    if (heures.empty() && libres == 0) // he was here for some days alone
        return estUnExtra(*contexte.donnees, *contexte.fiche)
                   ? 0
                   : prevues.employe(jour, HeuresPrevues::CommeLesAutresJours);
    if (heures.size() <= libres)
        return 0;
    const auto milieu = heures.begin() + std::ptrdiff_t(heures.size() - 1) / 2;
    std::ranges::nth_element(heures, milieu);
    return *milieu;
}

// Leave takes no public holiday.
bool estAbsentSansPaie(ContexteEvaluation& contexte, DayNumber jour, PostesConnus connus)
{
    const Periode jours{jour, jour};
    const auto absences =
        absencesParJour(contexte, evenementsConnus(contexte, jours, connus), jours, connus);
    const auto absence = absences.find(jour);
    return absence != absences.end() && absence->second.heures > negligible;
}

} // namespace

double heuresDuFerieDu(ContexteEvaluation& contexte, const HeuresPrevues& prevues,
                       const JoursALHeure& alHeure, DayNumber jour, PostesConnus connus)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    const bool isUntold = fiche.FP_GHR_CodePAM.isBlank() && prevues.estFerieChome(jour) &&
                          prevues.selonLeContrat(jour) && alHeure.seulementDits(jour);
    const double heures = !isUntold ? heuresDuFeriePaye(fiche, prevues, jour)
                          : luiPaieSesFeries(fiche, jour)
                              ? heuresHabituelles(contexte, jour, connus)
                              : 0;
    const bool isByTheHour = fiche.FP_Salaire_.Type == TypeSalaire::Horaire;
    return heures > 0 && isByTheHour && estAbsentSansPaie(contexte, jour, connus) ? 0 : heures;
}

bool manqueAuPointage(ContexteEvaluation& contexte, const HeuresPrevues& prevues, Periode jours)
{
    const std::vector<F_GHRSAL> evenements =
        evenementsConnus(contexte, jours, PostesConnus::Aujourdhui);
    const auto takesHours = [&](const F_GHRSAL& e) {
        const Periode siens{std::max(jours.debut, e.EV_PeriodeDebut.get()),
                            std::min(jours.fin, e.EV_PeriodeFin.get())};
        return !isCancelled(e) && e.EV_Valeur >= 0 && estUneAbsence(*contexte.donnees, e) &&
               prevues.somme(siens) > 0;
    };
    return std::ranges::any_of(evenements, estUnPointage) &&
           std::ranges::any_of(evenements, takesHours);
}

} // namespace ravo
