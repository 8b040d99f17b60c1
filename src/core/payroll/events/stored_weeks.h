// The weeks that somebody gave an employee, or a planning, and those that he kept of a former one.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_GHRCAL.h"

#include <optional>
#include <span>
#include <vector>

namespace ravo {

struct ContexteEvaluation;

// Of `type` and `key`, those that have a day of the period.
std::vector<F_GHRCAL> semainesSaisies(ContexteEvaluation& contexte, int type, int key,
                                      Periode jours);
const F_GHRCAL* semaineDu(const std::vector<F_GHRCAL>& semaines, DayNumber jour);

// The weekly model that a day would have had by the former planning whose week `gardee` is in: its
// weeks may have taken turns, which those that were kept tell. Nothing when they don't.
std::optional<int> modeleDeLaRotation(std::span<const F_GHRCAL> semaines, DayNumber gardee,
                                      DayNumber jour);

} // namespace ravo
