// The first pay month. Whoever starts a company may have chosen another than he meant, and can
// change it until a payslip is closed.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

namespace ravo {

bool premierMoisModifiable();

// The last day that another program has paid: the first month comes after it. 0 without any.
DayNumber dernierJourRepris();

// The company's parameters have another first month than `avant`. Everybody's open payslip becomes
// one of it, to be calculated again, and what is counted up to the pay month follows. False when
// somebody is held elsewhere, or cannot be written.
[[nodiscard]] bool suitPremierMois(const Periode& avant);

} // namespace ravo
