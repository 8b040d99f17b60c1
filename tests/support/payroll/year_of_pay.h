// A company of any size with a year's history, quickly written: for benchmarks.
#pragma once

#include "support/payroll/month_fixture.h"

namespace ravo::test {

// Six digits, in the order of the numbers.
QString matriculeOfYear(std::int64_t employee);

// Hires so many employees, whose twelve closed months are those of the first one.
[[nodiscard]] bool writeYearOfPay(MonthCompany& company, std::int64_t employees);

} // namespace ravo::test
