// Arrears of salary are pay of the months that they are for: what the law works out from some
// months counts them there (articles R1234-4 of the labour code, R436-1 of the social security
// code).
#pragma once

#include "core/runtime/dates.h"

#include <map>
#include <utility>

namespace ravo {

struct ContexteEvaluation;
class HistoriqueDePaie;

// By the date and the type of a payslip
using ParBulletin = std::map<std::pair<DayNumber, int>, double>;

// Moves them there, in that history alone; those for months that it lacks leave it. Which months
// had less than was agreed is known from his contracts, and an amount that these don't explain
// stays where it was paid. So do arrears that were paid from `depuis` on. Answers what each payslip
// has more of them, or less.
ParBulletin rendLesRappels(ContexteEvaluation& contexte, HistoriqueDePaie& paie,
                           DayNumber depuis = DateSansFin);

} // namespace ravo
