// Hours that somebody typed, or clocked, and that neither this payslip nor the next one takes: the
// calculation names them.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_GHRSAL.h"

#include <vector>

namespace ravo {

struct ContexteEvaluation;

// Of these events, those that are valid on the days of the payslip.
void reportHeuresSansEffet(ContexteEvaluation& contexte, const std::vector<F_GHRSAL>& evenements,
                           Periode periode);

} // namespace ravo
