// Premiums are pay of the month in which he worked, whichever payslip has learnt of it: the price
// of leave takes them from the three months before it.
#pragma once

namespace ravo {

struct ContexteEvaluation;

// What the payslips of these months lack of the premiums for Sundays and nights of their days, less
// what they have, or took back, of earlier ones.
double majorationsDAutresMois(ContexteEvaluation& contexte);
// The same of the salary that absences and leave took.
double salaireDAutresMois(ContexteEvaluation& contexte);

// The monthly hours of his contracts in these months, on average, for who had Sundays then. Another
// program may have paid some of them.
double horaireDeCesMois(ContexteEvaluation& contexte);

} // namespace ravo
