// What closed payslips would have paid more, had a raise been known in time. Each is worked out
// again as if it were open, and nothing of that is stored.
#pragma once

#include "core/payroll/calculation/salary_arrears.h"

namespace ravo {

// Of the payslips that paid a day from `depuis` on, by the hour or by the month. Without `augmente`
// they would have had the contracts that his histories have by now.
RappelDeSalaire rappelDeSalaire(const F_SAL& salarie, DayNumber depuis, bool aLHeure,
                                const Augmente& augmente);

} // namespace ravo
