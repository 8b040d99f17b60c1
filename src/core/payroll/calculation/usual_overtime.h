// Whoever works more than his contract each month would have done so on the days of his leave too
// (article L3141-24).
#pragma once

namespace ravo {

struct ContexteEvaluation;

// Of the salary of a day, what these hours add to a day of the leave that the payslip pays, or of
// what he leaves untaken. A single month of them was an exception, and so is what one month has
// more than the others.
double partDesHeuresHabituelles(ContexteEvaluation& contexte, bool nonPris);
// What the payslip pays of overtime that he worked before the month of his leave, and that was
// learnt late: the tenth of that leave year would have counted it.
double heuresTardivesDAvantLesConges(ContexteEvaluation& contexte);

} // namespace ravo
