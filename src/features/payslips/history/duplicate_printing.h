// Prints closed payslips again, from their duplicates: nothing is calculated.
#pragma once

#include "core/datamodel/records/F_HAFF.h"

#include <vector>

namespace ravo {

constexpr int ecranReimpression = 1148;

// As one document, each page stamped. The user is told of those that have no duplicate.
void printDuplicatas(const std::vector<F_HAFF>& bulletins, bool apercu);

// For a selection of employees, between two dates.
void SALIV_L_ReimprimeDuplicata();

} // namespace ravo
