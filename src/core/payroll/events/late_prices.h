// Hours of closed months that the open payslip pays, or takes back, are worth what they were then:
// he may have had a raise since.
#pragma once

#include "core/runtime/stored_types.h"

namespace ravo {

struct ContexteEvaluation;

// What the hours of closed months cost more then than at `prix`, the price of an hour now, among
// the `heures` of a line, whose number that constant gives.
double ecartDesPrixPasses(ContexteEvaluation& contexte, const FixedText<10>& nombre, double heures,
                          double prix);

} // namespace ravo
