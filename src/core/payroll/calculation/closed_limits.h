// An absence learnt late takes back pay of months that are closed. What these had below a limit of
// their own, the ceiling of last year or an apprentice's part of the minimum wage, is less by that,
// and the pay of this month finds its own limits whole.
#pragma once

namespace ravo {

struct ContexteEvaluation;

// Of the pay that goes back, the part that is of the year that goes on: the ceiling of its days is
// in that year's total.
double partDeLAnneeEnCours(ContexteEvaluation& contexte);
// How much less of last year's pay is below its ceiling (article R242-2 of the social security
// code).
double plafonneReprisDeLAnPasse(ContexteEvaluation& contexte);
// The same as the plan has taken it off the ceiling of this payslip; 0 for nearly everybody.
double plafonneDejaRetire(ContexteEvaluation& contexte);

// Of an apprentice's closed months, whose pay is free of contributions up to a limit (article
// L6243-2): how much less is so now, how much less is above it, and how much more of his health
// cover bears no CSG, since all of the month's pay is below it by now.
enum class RepriseDApprenti { Exonere, Mutuelle, AuDela };
double exonereReprisDesMoisClos(ContexteEvaluation& contexte, RepriseDApprenti valeur);

} // namespace ravo
