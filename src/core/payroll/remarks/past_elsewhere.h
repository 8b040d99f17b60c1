// What is missing of the leave and the pay that an employee brings from before the company's first
// month here: they are typed or imported.
#pragma once

#include <QStringList>

namespace ravo {

struct ContexteEvaluation;
struct F_RENSSAL;

// What is missing of somebody who was hired before that month, with the way there; empty if
// nothing.
QString passeManquant(ContexteEvaluation& contexte);
// The same of who has just been entered, before any payslip: his record alone tells it.
QString passeADonner(const F_RENSSAL& fiche, double brutConges);

// Where the pay that was imported for him is incomplete, or contradicts itself. One text for each.
// While it is being imported, the workbook that comes next isn't missing yet.
enum class Reprise { EnCours, Faite };
QStringList defautsDuPasse(ContexteEvaluation& contexte, Reprise reprise);

// The day of a payslip that another program closed, and that kept his salary in an illness of which
// no absence here tells the days: they count towards those that the law keeps (article D1226-4).
// The last of the twelve months before this one; 0 when there is none.
DayNumber maintienSansArret(ContexteEvaluation& contexte);

// Whether he was there before the first month, as the payslips on file tell it, and has had no
// leave but what these have earned.
bool manqueDesCongesDAvant(ContexteEvaluation& contexte);

} // namespace ravo
