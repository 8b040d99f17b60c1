#pragma once

#include "core/datamodel/company/payroll_parameters.h"

namespace ravo {

struct ContexteEvaluation;

// The first day of the stoppage during which the law has the employer keep a part of the salary of
// this period (articles L1226-1 and D1226-1 to D1226-3 of the labour code); 0 for none. Collective
// agreements may ask for more.
DayNumber arretAMaintenir(ContexteEvaluation& contexte, Periode periode, bool isAccident);

} // namespace ravo
