#include "core/payroll/calculation/lost_premiums.h"

#include "core/payroll/calculation/daily_allowances.h"
#include "core/payroll/calculation/planned_premiums.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/constants/whole_minutes.h"
#include "core/payroll/events/days_given_back.h"
#include "core/payroll/events/late_extra_hours.h"
#include "core/payroll/events/planned_hours.h"
#include "core/runtime/calendar.h"

#include <algorithm>

namespace ravo {

double majorationsPerdues(ContexteEvaluation& contexte, const F_GHRSAL& absence)
{
    const Periode jours = joursComptes(absence);
    // What it gives back had the planning of its payslip.
    const auto planning =
        planningConnu(contexte, valeurEvenement(absence) < 0 ? PostesConnus::QuandPayes
                                                             : PostesConnus::Aujourdhui);
    const HeuresPrevues parJour(contexte, jours);
    double prevues = 0;
    for (const DayNumber jour : joursDe(jours))
        prevues += heuresDuPrix(parJour(jour, HeuresPrevues::CommeLesAutresJours));
    return prevues > 0 ? majorationsPrevues(contexte, jours) *
                             std::clamp(valeurEvenement(absence) / prevues, -1.0, 1.0)
                       : 0;
}

double majorationsDuDixieme(ContexteEvaluation& contexte)
{
    constexpr double malade = 0.8;
    if (!aDesArrets(contexte) && valueOrZero(contexte, "H_COMPTEES") == 0)
        return 0;
    const int arrets = numeroDuCumul(contexte, "H_MALADIE");
    const int comptees = numeroDuCumul(contexte, "H_COMPTEES");
    const int maladies = numeroDuCumul(contexte, "H_MAL_ORD");
    const auto feeds = [&](const F_GHRSAL& e, int cumul) {
        return alimente(*contexte.donnees, e, cumul);
    };
    const auto countsAsWork = [&](const F_GHRSAL& e) {
        return feeds(e, arrets) || feeds(e, comptees);
    };
    double majorations = 0;
    for (const F_GHRSAL& e : absencesDuBulletin(contexte, countsAsWork))
        majorations += majorationsPerdues(contexte, e) * (feeds(e, maladies) ? malade : 1);
    return majorations;
}

} // namespace ravo
