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
QStringList defautsDuPasse(ContexteEvaluation& contexte);

// Whether he was there before the first month, as the payslips on file tell it, and has had no
// leave but what these have earned.
bool manqueDesCongesDAvant(ContexteEvaluation& contexte);

} // namespace ravo
