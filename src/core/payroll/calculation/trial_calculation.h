// A calculation of which only the figures remain, in memory: all that it writes is rolled back.
#pragma once

#include "core/payroll/calculation/payslip_calculation.h"

#include <functional>

namespace ravo {

// On the owner's current employee. `avant` writes what has to count with him, and answers whether
// it could. False when no trial can be made: the plan asks questions, he is dormant, another
// workstation is writing.
[[nodiscard]] bool calculeUnEssai(FileOwner& fichiers, DemandeCalcul demande,
                                  const std::function<bool()>& avant = {});

} // namespace ravo
