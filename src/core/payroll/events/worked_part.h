// Who is paid by the hour may work other hours than those of his contract, as a student does. What
// a day of work brings him goes by the hours that he really works.
#pragma once

namespace ravo {

struct ContexteEvaluation;

// The part of his planned hours that he worked in the last twelve months, this payslip included, by
// the months without leave nor absence, or the weeks of those that a time clock knows. It is 1 for
// whoever has a salary, for whoever is new, and for whoever works his contract's hours or about as
// many.
double partDeSonHoraire(ContexteEvaluation& contexte);
// By how much the hours that the open payslip pays, or takes back, after his departure change it.
double partApprise(ContexteEvaluation& contexte);

} // namespace ravo
