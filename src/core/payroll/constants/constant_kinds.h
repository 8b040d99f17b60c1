// The rules of the kinds of constants that have a file of their own. Only the evaluator calls them.
#pragma once

#include "core/payroll/constants/evaluator.h"

namespace ravo {

double valeurPredefinie(ContexteEvaluation& contexte, const F_CST& constante);
double valeurDate(ContexteEvaluation& contexte, const F_CST& constante);
double sommeDesCumuls(ContexteEvaluation& contexte, const F_CST& constante);
double sommeDesRubriques(ContexteEvaluation& contexte, const F_CST& constante);
double sommeDesEvenements(ContexteEvaluation& contexte, const F_CST& constante);

// The day that an operand stands for; 0 when its value is not a date number.
DayNumber dateDeLElement(ContexteEvaluation& contexte, const Operand& element);

} // namespace ravo
