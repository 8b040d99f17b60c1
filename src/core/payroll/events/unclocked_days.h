// Planned days of which a time clock knows little or nothing.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

namespace ravo {

struct ContexteEvaluation;

// Those on which he had no meal, and that no absence explains.
int joursSansPointage(ContexteEvaluation& contexte, Periode jours);

} // namespace ravo
