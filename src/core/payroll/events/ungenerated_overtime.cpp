#include "core/payroll/events/ungenerated_overtime.h"

#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/overtime_rules.h"
#include "core/payroll/events/period_hours.h"

#include <algorithm>

namespace ravo {

std::vector<Periode> heuresSupNonGenerees(ContexteEvaluation& contexte,
                                          const ParametresHeuresSup& groupe, Periode range)
{
    std::vector<Periode> oubliees;
    forEachOvertimePeriod(
        contexte, groupe, range,
        [&](Periode periode, Events all, const F_PARFOR_GHR_PHS& heuresSup) {
            const std::optional<Periode> worked = whileEmployed(*contexte.fiche, periode);
            if (!worked || std::ranges::any_of(
                               all, [&](const F_GHRSAL& e) { return countsAsWork(contexte, e); }))
                return;
            std::vector<F_GHRSAL> semaine = joursCommePrevu(contexte, all, *worked);
            semaine.insert(semaine.end(), all.begin(), all.end());
            std::ranges::stable_sort(semaine, {},
                                     [](const F_GHRSAL& e) { return e.EV_PeriodeDebut.get(); });
            if (heuresDues(contexte, heuresSup, *worked, deSesSejours(contexte, semaine))
                    .dontHeuresSup())
                oubliees.push_back(periode);
        });
    return oubliees;
}

} // namespace ravo
