// A payslip of two contracts has their hours and their salary on average. What depends on each of
// them by itself has no such average: only the hours of the one beyond 35 a week are overtime, and
// only a part-timer has a ceiling of his own. It comes to what two payslips would have together.
#pragma once

namespace ravo {

struct ContexteEvaluation;

// From here on the constants of the plan that are such values have it, on the open payslip.
void suisLesContrats(ContexteEvaluation& contexte);

} // namespace ravo
