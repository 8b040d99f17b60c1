// Planned days of which a time clock knows little or nothing.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

#include <set>

namespace ravo {

struct ContexteEvaluation;

// Those on which he had no meal, and that no absence explains.
int joursSansPointage(ContexteEvaluation& contexte, Periode jours);

// Those that are paid as planned, since nobody told anything of them, while his clock knows most of
// his others. None of somebody who clocks what differs from his planning alone.
std::set<DayNumber> joursPayesSansPointage(ContexteEvaluation& contexte, Periode jours);

} // namespace ravo
