// Premiums are pay of the month in which he worked, whichever payslip has learnt of it: the price
// of leave takes them from the three months before it.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

namespace ravo {

struct ContexteEvaluation;

// The first day of these months: of the three, those that had the planning of his leave.
DayNumber debutDesMajorations(ContexteEvaluation& contexte);

// What the payslips of these months lack of the premiums for Sundays and nights of their days, less
// what they have, or took back, of earlier ones.
double majorationsDAutresMois(ContexteEvaluation& contexte);
// The same of the salary that absences and leave took.
double salaireDAutresMois(ContexteEvaluation& contexte);
// And in the year whose commissions tell those of a day of leave.
double salaireDesVentesDAutresMois(ContexteEvaluation& contexte);

// The monthly hours of his contracts in these months, on average, for who had Sundays then. Another
// program may have paid some of them.
double horaireDeCesMois(ContexteEvaluation& contexte);

// His monthly salary in the year whose commissions tell those of a day of leave, on average, for
// who had some; or in that before his departure. The months that another program paid have their
// own.
enum class Ventes { AvantSesConges, AvantSonDepart };
double salaireDesVentes(ContexteEvaluation& contexte, Ventes lesquelles);

} // namespace ravo
