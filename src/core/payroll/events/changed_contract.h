// A salary, or the hours of a contract, that change within the days of one payslip: it pays each
// part at its own, as two payslips would, and each week has the hours agreed for it.
#pragma once

#include "core/runtime/stored_types.h"

#include <initializer_list>

namespace ravo {

struct ContexteEvaluation;

// Gives these cumuls of the contract, which hold today's values, those that the payslip comes to:
// each salary that he had counts for the planned hours of its days, which his history tells.
void ponderePaieDuContrat(ContexteEvaluation& contexte, std::initializer_list<int> cumuls);

// The hours in a month that were agreed for that day: those of its payslip, unless they changed
// within it.
double horaireDuJour(ContexteEvaluation& contexte, DayNumber jour);

} // namespace ravo
