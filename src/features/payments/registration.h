// The commands that pay the salaries and book the payroll.
#pragma once

namespace ravo {

void registerPayments();

} // namespace ravo
