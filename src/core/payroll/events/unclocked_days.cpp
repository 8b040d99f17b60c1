#include "core/payroll/events/unclocked_days.h"

#include "core/payroll/events/known_absences.h"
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

} // namespace ravo
