#include "core/payroll/events/unclocked_days.h"

#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/known_absences.h"
#include "core/payroll/events/period_hours.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/payroll/events/worked_shifts.h"
#include "core/runtime/calendar.h"

#include <algorithm>
#include <map>

namespace ravo {

int joursSansPointage(ContexteEvaluation& contexte, Periode jours)
{
    if (jours.debut == 0 || jours.fin < jours.debut)
        return 0;
    std::map<DayNumber, double> heures;
    for (const Poste& poste : postesTravailles(contexte, jours))
        heures[poste.jour] += poste.heures;
    const HeuresPrevues prevues(contexte, jours);
    const auto absences =
        absencesParJour(contexte, evenementsConnus(contexte, jours, PostesConnus::Aujourdhui),
                        jours, PostesConnus::Aujourdhui);
    return int(std::ranges::count_if(joursDe(jours), [&](DayNumber jour) {
        const double duJour = prevues(jour);
        return duJour > 0 && !absences.contains(jour) && heures[jour] <= duJour / 2;
    }));
}

namespace {

// The hours of rest that he takes in the open month are typed without their dates.
double reposPris(const ContexteEvaluation& contexte)
{
    const F_CUMSAL* repos = cumulNomme(contexte, "RC_PRIS");
    return repos && repos->VB_.ElementCum.isTyped() ? repos->VB_.ElementCum.value() : 0;
}

} // namespace

std::set<DayNumber> joursPayesSansPointage(ContexteEvaluation& contexte, Periode jours)
{
    constexpr int fourWeeks = 28;
    constexpr double rounding = 0.01;
    const Periode connus{addDays(jours.debut, -fourWeeks), jours.fin};
    std::vector<F_GHRSAL> dits = evenementsConnus(contexte, connus, PostesConnus::Aujourdhui);
    std::erase_if(dits, [&](const F_GHRSAL& e) {
        const F_GHR* nature = contexte.donnees->nature(e.NE_CodeNature);
        const bool tells = countsAsWork(contexte, e)
                               ? !estCommePrevu(e)
                               : estUneAbsence(*contexte.donnees, e) ||
                                     (nature && estPayeeCommeTravail(*contexte.donnees, *nature));
        return isCancelled(e) || !tells;
    });
    std::vector<F_GHRSAL> travail;
    std::ranges::copy_if(dits, std::back_inserter(travail),
                         [&](const F_GHRSAL& e) { return countsAsWork(contexte, e); });
    if (neVientQuAuPointage(contexte, travail))
        return {};

    const HeuresPrevues prevues(contexte, connus);
    std::set<DayNumber> pointes;
    for (const F_GHRSAL& e : travail) {
        if (e.EV_FlagsControl.test(EtatEvenement::Importe) && e.EV_Valeur > 0 &&
            prevues.employe(e.EV_PeriodeDebut) > 0)
            pointes.insert(e.EV_PeriodeDebut);
    }
    std::set<DayNumber> manquants;
    double heures = 0;
    for (const DayNumber jour : joursDe(jours)) {
        const bool isTold = std::ranges::any_of(dits, [=](const F_GHRSAL& e) {
            return contient({e.EV_PeriodeDebut, e.EV_PeriodeFin}, jour);
        });
        if (const double duJour = prevues.employe(jour); duJour > 0 && !isTold) {
            manquants.insert(jour);
            heures += duJour;
        }
    }
    const bool pointeLesAutres = manquants.size() <= pointes.size();
    return pointeLesAutres && heures > reposPris(contexte) + rounding ? manquants
                                                                      : std::set<DayNumber>();
}

} // namespace ravo
