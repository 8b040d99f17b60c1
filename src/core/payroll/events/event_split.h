// An absence that goes on after the end of a payslip: each payslip takes its own days, however the
// absence was entered.
#pragma once

#include "core/datamodel/records/F_GHRSAL.h"

#include <vector>

namespace ravo {

struct ContexteEvaluation;

// Cuts these stored events of the context's employee after the last day of his open payslip, which
// is that of his departure when he leaves. What comes after is an event of its own, which joins the
// first again if that day is corrected. A number that was typed is shared. Answers whether any
// event has changed.
bool decoupeLesAbsences(ContexteEvaluation& contexte, std::vector<F_GHRSAL> evenements);

} // namespace ravo
