// The hours that a payslip pays, or takes back, are worth what they were on their day: those of
// closed months, as he may have had a raise since, and those of a part of the month that has a
// contract of its own.
#pragma once

#include "core/runtime/stored_types.h"

namespace ravo {

struct ContexteEvaluation;

// What the hours of other days or contracts cost more than at `prix`, the one price of a line,
// among its `heures`, whose number that constant gives.
double ecartDesPrix(ContexteEvaluation& contexte, const FixedText<10>& nombre, double heures,
                    double prix);

} // namespace ravo
