// Whom an action on the marked employees of a list is for.
#pragma once

#include "core/forms/marks/marked_set.h"
#include "toolkit/common/employee_actions.h"

namespace ravo {

// Without marks, the one that the list stands on.
EnsembleMarques salariesDe(const DemandeSalarie& demande);
// The only one by his name, else how many they are.
QString designationDe(const EnsembleMarques& salaries);

} // namespace ravo
