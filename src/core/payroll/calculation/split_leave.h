// The days that are due to whoever takes a part of his main leave in the winter (L3141-23).
#pragma once

#include <optional>

namespace ravo {

struct ContexteEvaluation;

// Whether this payslip has leave, or gives some back.
bool prendDesConges(ContexteEvaluation& contexte);

// Those that the leave of this payslip gives right to, and that he doesn't have yet. Below 0 when
// it gives back the leave that they came with.
int joursDeFractionnement(ContexteEvaluation& contexte);

// The days that were typed as added to his leave on this payslip: 0 if he does without them.
std::optional<double> congesAjoutesTapes(const ContexteEvaluation& contexte);

} // namespace ravo
