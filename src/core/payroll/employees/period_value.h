// What a constant comes to over a period: what it takes from payslips is that of the period, at
// whatever depth, and the rest is as it is today.
#pragma once

#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/history_sums.h"

namespace ravo {

// Whether the value of a constant comes from payslips: an age does not.
bool readsPayslip(const F_CST& constante);
// Whether it takes up the totals that the open payslip carries on, such as a balance of leave. It
// has no value for a period without that payslip; the message says so of those that it names.
bool carriesTotals(const F_CST& constante);
constexpr int messageConstanteSansPeriode = 7629;

// For the context's employee. Sums that name a period of their own keep it. Nothing where the
// constant has no value for that period.
std::optional<double> valeurSurPeriode(ContexteEvaluation& contexte, const F_SAL& salarie,
                                       const Operand& element, const DemandeCumul& demande);

} // namespace ravo
