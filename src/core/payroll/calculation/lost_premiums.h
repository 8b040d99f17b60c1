// The premiums for Sundays, public holidays and nights that absences take from somebody, by his
// planning.
#pragma once

namespace ravo {

struct ContexteEvaluation;
struct F_GHRSAL;

// Below 0 for days that it gives back.
double majorationsPerdues(ContexteEvaluation& contexte, const F_GHRSAL& absence);

// Those that the open payslip's absences leave in the gross pay of the leave year: a stoppage, or
// any other absence that counts as work there, is taken as paid by his working hours (articles
// L3141-5 and L3141-24), and an ordinary illness for 80 %.
double majorationsDuDixieme(ContexteEvaluation& contexte);

} // namespace ravo
