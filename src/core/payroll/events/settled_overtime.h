// Overtime that closed payslips have paid, of weeks of which something was learnt since: an
// absence, or other hours worked. The open payslip pays or takes back what it is due by now, less
// what was paid.
#pragma once

#include "core/payroll/events/overtime.h"

namespace ravo {

// His hiring, when closed payslips have paid an earlier one and settled its week; 0 usually.
DayNumber embaucheReportee(const F_RENSSAL& fiche);
// The departure that closed payslips have settled, when he stayed longer after all; 0 usually.
DayNumber departAnnule(const F_RENSSAL& fiche);
// Whether other working days from the middle of a week on give it, or the weeks that it goes with,
// more hours than either planning has.
bool jointDeuxPlannings(ContexteEvaluation& contexte, Periode semaine);
// The periods of which something was learnt since a payslip paid them, or that an earlier run
// settled on the open one; none usually.
std::vector<Periode> periodesCorrigees(ContexteEvaluation& contexte,
                                       const ParametresHeuresSup& groupe);
// Those of them that owe a difference which no event has yet, or has no more. Those whose overtime
// was typed as a total of the month are left to the user.
std::vector<Periode> heuresSupARegler(ContexteEvaluation& contexte,
                                      const ParametresHeuresSup& groupe);
// What the hours that were learnt since change in overtime that somebody had typed: no payslip
// settles that by itself. None once it is entered as events of these days.
struct HeuresSupARetaper {
    Periode jours;
    ShortString<4> nature;
    double heures = 0; // below 0 when there is less
};
std::vector<HeuresSupARetaper> heuresSupARetaper(ContexteEvaluation& contexte,
                                                 const ParametresHeuresSup& groupe);
// Makes the events of these differences anew. The caller holds the transaction.
void regleLesHeuresSupPassees(ContexteEvaluation& contexte, const ParametresHeuresSup& groupe);

} // namespace ravo
