// Meals of closed days, of which something was learnt since. The arrears of another contract pay
// the hours of the planning that came with it, and none of its meals.
#pragma once

#include "core/payroll/events/worked_shifts.h"

namespace ravo {

// joursApprisTard(), with the days of such a planning.
Periode joursDesRepasApprisTard(ContexteEvaluation& contexte);

// While it lasts, closed days have the planning by which their meals were paid.
[[nodiscard]] QScopedValueRollback<bool> planningDesRepas(ContexteEvaluation& contexte,
                                                          PostesConnus connus);

// Those that closed payslips knew of.
int repasPayes(ContexteEvaluation& contexte, Periode jours);

} // namespace ravo
