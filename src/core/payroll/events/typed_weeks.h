// Whoever types or clocks a day stores its whole week, also the days of the next month. Those that
// went as planned follow the planning that he has by now.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

#include <vector>

namespace ravo {

struct ContexteEvaluation;

// The Mondays of the weeks with a day of `jours` that is open and has other hours than planned,
// though nobody typed them, or a call-out that is its work by now; none usually.
std::vector<DayNumber> semainesAAccorder(ContexteEvaluation& contexte, Periode jours);
// The caller holds the transaction. False when a write failed.
bool accordeLesSemaines(ContexteEvaluation& contexte, const std::vector<DayNumber>& lundis);

} // namespace ravo
