// Work of the weeks before this company's first day here. Another program settled them, with the
// week that this day cuts; but what is told of them now was paid by none.
#pragma once

#include "core/runtime/stored_types.h"

namespace ravo {

struct ContexteEvaluation;
struct F_GHRSAL;

// Whether the event is such work. `regle`: his first day that is paid here.
bool estOublieAilleurs(ContexteEvaluation& contexte, const F_GHRSAL& e, DayNumber regle);
// The first week that the open payslip settles: that of its first day, or of such work.
DayNumber premierLundiARegler(ContexteEvaluation& contexte);

} // namespace ravo
