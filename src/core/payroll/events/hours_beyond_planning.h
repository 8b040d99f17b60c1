// The hours of a week below the legal ones that his salary doesn't pay: what the payslip owes of
// them.
#pragma once

namespace ravo {

struct ContexteEvaluation;

// HeuresNonPayees::auDelaDuPlanning of the weeks that end on the days that the payslip pays, and of
// that of his departure, with what was learnt since of earlier ones. Who is paid by the hour types
// all his hours, or has HeuresNonPayees::sansMajoration alone. Those of heuresDAnciensContrats()
// come with them.
double heuresAuDelaDuPlanning(ContexteEvaluation& contexte);
// Of them, those that make up for an absence of their week.
double heuresRattrapees(ContexteEvaluation& contexte);

} // namespace ravo
