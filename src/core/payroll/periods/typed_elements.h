// What a line of a closed payslip had because somebody typed it: its history doesn't say so.
#pragma once

#include "core/payroll/constants/formulas.h"

namespace ravo {

struct F_RUB;

// The allowances of an illness follow the pay of the months before it.
bool vientDeLaCaisse(int rubrique);
// A price or an amount that the plan works out may follow the salary, and isn't taken for one.
bool estUneSaisie(const F_RUB& rubrique, Element element);
// An absence or leave: each day has the price of the contract that it had then.
bool aLePrixDUnJour(const F_RUB& rubrique);

} // namespace ravo
