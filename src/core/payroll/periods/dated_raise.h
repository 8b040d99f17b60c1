// A raise that is tried on closed payslips, in the history of his salary.
#pragma once

#include "core/payroll/calculation/salary_arrears.h"

namespace ravo {

// As if it had been known on its day: late hours and absences have the price of theirs.
[[nodiscard]] bool dateLAugmentation(ContexteEvaluation& contexte, DayNumber premierJour,
                                     const Augmente& augmente);

} // namespace ravo
