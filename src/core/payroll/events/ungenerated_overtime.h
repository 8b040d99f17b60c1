// Planned overtime that no run counts yet.
#pragma once

#include "core/payroll/events/overtime.h"

#include <vector>

namespace ravo {

// The periods of `range` of which nobody told any hours, nor generated them, and whose planned ones
// are overtime: a run counts what is kept alone.
std::vector<Periode> heuresSupNonGenerees(ContexteEvaluation& contexte,
                                          const ParametresHeuresSup& groupe, Periode range);

} // namespace ravo
