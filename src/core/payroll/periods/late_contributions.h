// What closed payslips would have owed in contributions, had his place, his contract, his statuses
// and his payslip model been known in time. Each is worked out again on the gross pay that it had,
// and nothing of that is stored.
#pragma once

#include "core/payroll/calculation/late_situation.h"

namespace ravo {

// Of the payslips that paid a day from `depuis` on.
CotisationsEnRetard cotisationsEnRetard(const F_SAL& salarie, DayNumber depuis);

} // namespace ravo
