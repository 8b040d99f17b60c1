// Hours of closed months that the open payslip pays, or takes back, are worth what they were then:
// he may have had a raise since.
#pragma once

#include "core/runtime/stored_types.h"

namespace ravo {

struct ContexteEvaluation;

// What one of the hours of a line costs, whose number that constant gives and whose price now is
// `prix`: on average, as a line has one price for all.
double prixAvecLePasse(ContexteEvaluation& contexte, const FixedText<10>& nombre, double prix);

} // namespace ravo
