// The days that are due to whoever takes a part of his main leave in the winter (L3141-23).
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

namespace ravo {

struct ContexteEvaluation;

// Those that the leave of this payslip gives right to, and that he doesn't have yet. They are said
// once: he may have agreed to do without them.
int joursDeFractionnement(ContexteEvaluation& contexte, Periode periode);

} // namespace ravo
