// An absence may be learnt, or turn out shorter, once the payslip of its days is closed: the next
// one withholds it then, or gives it back. What the law works out from some months counts it in
// that of its days, as for somebody who told it in time (articles R323-4 and R433-4 of the social
// security code).
#pragma once

#include "core/payroll/calculation/arrears_by_month.h"

namespace ravo {

// Moves it there, in that history alone, with its bonuses, its meals and its hours; what is of
// months that the history lacks leaves it. Answers what the gross pay of each payslip has more, or
// less.
ParBulletin rendLesAbsences(ContexteEvaluation& contexte, HistoriqueDePaie& paie);

} // namespace ravo
