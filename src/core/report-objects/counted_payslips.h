// What a report of some days counts of the payslip that is still open.
#pragma once

#include "core/payroll/constants/history_sums.h"

namespace ravo {

// The open payslip belongs to the last day of its month, as it will once it is closed: the reports
// of the parts of a month add up to it.
DemandeCumul askRapport(const Periode& periode);

} // namespace ravo
