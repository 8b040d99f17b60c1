// A departure or a later hiring that a closed payslip knew of, and that turns out to be wrong: what
// it took back for the days that he had worked after all, the next one gives him again.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

#include <vector>

namespace ravo {

struct ContexteEvaluation;

// Those that a closed payslip has really taken back, also days off alone.
std::vector<Periode> joursARendre(ContexteEvaluation& contexte);

// Once his payslip is calculated without them: gives its lines and variables what they had paid,
// where nothing is typed.
void rendLesJoursRepris(ContexteEvaluation& contexte);

} // namespace ravo
