#include "core/payroll/documents/days_worked.h"

#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/hourly_days.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/hours_by_day.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/usual_days.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/payroll/events/worked_shifts.h"
#include "core/payroll/events/worked_while_away.h"
#include "core/runtime/calendar.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <ranges>
#include <set>

namespace ravo {

namespace {

std::set<DayNumber> joursTravailles(ContexteEvaluation& contexte, const Periode& jours)
{
    std::set<DayNumber> travailles;
    for (const Poste& poste : postesTravailles(contexte, jours)) {
        if (poste.heures > 0)
            travailles.insert(poste.jour);
    }
    return travailles;
}

} // namespace

int feriesImpayes(ContexteEvaluation& contexte, const Periode& jours, double heuresPayees)
{
    constexpr double negligible = 0.01;
    if (contexte.fiche->FP_Salaire_.Type != TypeSalaire::Horaire || jours.fin < jours.debut)
        return 0;
    const std::vector<F_GHRSAL> evenements = evenementsDeLaPeriode(
        contexte.donnees->file<F_GHRSAL>(), contexte.fiche->SA_No_Salarie, jours);
    const JoursALHeure aLHeure(contexte, evenements, jours);
    const std::set<DayNumber> travailles = joursTravailles(contexte, jours);
    const HeuresPrevues prevues(contexte, jours);
    int pointes = 0, autres = 0;
    double sansEux = 0;
    for (const DayNumber jour : joursDe(jours)) {
        const double prevu = prevues.employe(jour, HeuresPrevues::CommeLesAutresJours);
        const bool isOff = prevu > 0 && prevues.estFerieChome(jour);
        // Whoever comes on days of his own is paid the holidays that fall on these.
        if (isOff && aLHeure.seulementDits(jour)) {
            pointes += !travailles.contains(jour) &&
                       heuresDuFerieDu(contexte, prevues, aLHeure, jour, PostesConnus::Aujourdhui) <
                           negligible;
            continue;
        }
        const bool isUnpaid = isOff && heuresDuFeriePaye(*contexte.fiche, prevues, jour) == 0;
        autres += isUnpaid;
        sansEux += isUnpaid ? 0 : prevu;
    }
    return pointes + (heuresPayees <= sansEux + negligible ? autres : 0);
}

double joursDesHeures(ContexteEvaluation& contexte, const Periode& jours, double normales,
                      double travaillees)
{
    if (travaillees <= 0 || jours.fin < jours.debut)
        return 0;
    const HeuresPrevues prevues(contexte, jours);
    int planned = 0;
    double heures = 0;
    for (const DayNumber jour : joursDe(jours)) {
        const double siennes = prevues.employe(jour, HeuresPrevues::CommeLesAutresJours);
        planned += siennes > 0;
        heures += siennes;
    }
    if (planned == 0)
        return 0;
    // A salary has the same hours in each month, however many its calendar has.
    const double duMois = std::min(heures, contratDuJour(contexte, jours.debut).heures);
    const double perdues = std::max(0.0, (normales > 0 ? normales : duMois) - travaillees);
    return std::max(1.0, std::round(planned - perdues * planned / heures));
}

int joursEnPlus(ContexteEvaluation& contexte, const Periode& jours)
{
    if (jours.debut == 0 || jours.fin < jours.debut)
        return 0;
    const std::vector<F_GHRSAL> evenements = evenementsDeLaPeriode(
        contexte.donnees->file<F_GHRSAL>(), contexte.fiche->SA_No_Salarie, jours);
    // Hours that were given for several days at once don't say which of them he worked.
    const std::set<DayNumber> travailles = joursTravailles(contexte, jours);
    std::set<DayNumber> dites;
    for (const F_GHRSAL& e : evenements) {
        if (e.EV_PeriodeDebut == e.EV_PeriodeFin)
            dites.insert(e.EV_PeriodeDebut);
    }
    const HeuresPrevues prevues(contexte, jours);
    const auto absences = absencesParJour(contexte, evenements, jours);
    // Somebody by the hour has the days that he is told to have worked.
    const bool isByTheHour = contexte.fiche->FP_Salaire_.Type == TypeSalaire::Horaire;
    const JoursALHeure aLHeure(contexte, evenements, jours);
    int jamaisVenu = 0;
    std::map<DayNumber, int> parSemaine;
    for (const DayNumber jour : joursDe(jours)) {
        const bool isPlanned = prevues(jour, HeuresPrevues::CommeLesAutresJours) > 0;
        const bool isFree = prevues(jour) > 0 && !travailles.contains(jour) &&
                            !absences.contains(jour) &&
                            partEnConge(contexte, jour, PostesConnus::Aujourdhui) == 0;
        const bool isMore = !isPlanned && travailles.contains(jour) && dites.contains(jour);
        if (isFree && isByTheHour && (dites.contains(jour) || aLHeure.seulementDits(jour)))
            ++jamaisVenu;
        else
            parSemaine[DonneLundiDeLaSemaine(jour)] += int(isMore) - int(isFree);
    }
    int enPlus = -jamaisVenu;
    for (const auto& [lundi, nombre] : parSemaine)
        enPlus += std::max(0, nombre);
    return enPlus;
}

std::optional<int> joursPointes(ContexteEvaluation& contexte, const Periode& jours)
{
    if (contexte.fiche->FP_Salaire_.Type != TypeSalaire::Horaire ||
        !sontPointes(contexte, jours, PostesConnus::Aujourdhui))
        return std::nullopt;
    const HeuresParJour faites = heuresFaites(contexte, jours, PostesConnus::Aujourdhui);
    const HeuresPrevues prevues(contexte, jours);
    return int(std::ranges::count_if(joursDe(jours), [&](DayNumber jour) {
        const auto siennes = faites.find(jour);
        return (siennes != faites.end() && siennes->second > 0) ||
               (prevues.employe(jour, HeuresPrevues::CommeLesAutresJours) > 0 &&
                partEnConge(contexte, jour, PostesConnus::Aujourdhui) > 0);
    }));
}

} // namespace ravo
