// The hours that a payslip pays, or takes back, are worth what they were on their day: those of
// closed months, as he may have had a raise since, and those of a part of the month that has a
// contract of its own.
#pragma once

#include "core/runtime/stored_types.h"

namespace ravo {

struct ContexteEvaluation;

// What one of the hours of a line costs, whose number that constant gives and whose price now is
// `prix`: on average, as a line has one price for all.
double prixSelonLesJours(ContexteEvaluation& contexte, const FixedText<10>& nombre, double prix);

} // namespace ravo
