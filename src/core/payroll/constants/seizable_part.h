// The part of a month's pay that creditors may seize (articles R3252-2 and R3252-3 of the labour
// code).
#pragma once

#include <optional>

namespace ravo {

struct ContexteEvaluation;

// By the plan's scale; none in a company whose plan has no such scale.
std::optional<double> partSaisissable(ContexteEvaluation& contexte);

} // namespace ravo
