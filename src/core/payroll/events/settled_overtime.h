// Overtime that closed payslips have paid, of weeks of which something was learnt since: an
// absence, or other hours worked. The open payslip pays or takes back what it is due by now, less
// what was paid.
#pragma once

#include "core/payroll/events/overtime.h"

namespace ravo {

// The periods of which something was learnt since a payslip paid them, or that an earlier run
// settled on the open one; none usually.
std::vector<Periode> periodesCorrigees(ContexteEvaluation& contexte,
                                       const ParametresHeuresSup& groupe);
// Those of them that owe a difference which no event has yet, or has no more. Those whose overtime
// was typed as a total of the month are left to the user.
std::vector<Periode> heuresSupARegler(ContexteEvaluation& contexte,
                                      const ParametresHeuresSup& groupe);
// Those of them whose overtime a payslip settles by itself, whether that differs or not.
std::vector<Periode> periodesReglees(ContexteEvaluation& contexte,
                                     const ParametresHeuresSup& groupe);
// Makes the events of these differences anew. The caller holds the transaction.
void regleLesHeuresSupPassees(ContexteEvaluation& contexte, const ParametresHeuresSup& groupe);

} // namespace ravo
