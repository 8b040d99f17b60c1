// The totals so far of a payslip line, with the cumuls that it feeds, and of a cumul.
#pragma once

namespace ravo {

struct ContexteEvaluation;
struct F_COTSAL;
struct F_CUMSAL;

// They answer an error, or 0.
int takeOverLigne(ContexteEvaluation& contexte, const F_COTSAL& lue);
int takeOverCumul(ContexteEvaluation& contexte, const F_CUMSAL& lue);

} // namespace ravo
