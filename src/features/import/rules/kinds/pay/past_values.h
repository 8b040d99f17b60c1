// What the lines of a pay made elsewhere share: values that replace stored ones, and the ceilings
// that a printed payslip leaves out.
#pragma once

#include "core/payroll/constants/period_totals.h"

#include <vector>

namespace ravo {

struct ContexteEvaluation;
struct F_RUB;

// Replaces a stored value by one that was given, and answers by how much it changed.
double replace(Real& stored, double given);
TotauxDuJour totalsOf(const ContexteEvaluation& contexte, DayNumber date, int mode);
// A regularised employee pays on the year so far: with the past bases alone, the next payslip would
// give back what was paid on them.
bool manqueLePlafond(const ContexteEvaluation& contexte, const F_RUB& rubrique, double base,
                     double plafond, double assiette);
// Unless they are given, the upper brackets end as those of a payslip do: at multiples of the
// ceiling.
void completeTranches(ContexteEvaluation& contexte, const F_RUB& rubrique, double plafond, Real& tb,
                      Real& tc);
// The other lines of his payslip that go by the same ceiling. A printed payslip leaves out those
// with no amount, but the pay of the year is shared out by the ceilings and bases of them all.
std::vector<const F_RUB*> autresDuPlafond(const ContexteEvaluation& contexte,
                                          const F_RUB& rubrique);

} // namespace ravo
