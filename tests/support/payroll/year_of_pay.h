// Companies of any size, quickly written: for benchmarks.
#pragma once

#include "support/payroll/month_fixture.h"

#include <QTemporaryDir>

namespace ravo::test {

// The current folder for as long as it lives.
class WorkFolder : public QTemporaryDir {
public:
    WorkFolder();
};

double secondsOf(const std::function<void()>& work);

// Six digits, in the order of the numbers.
QString matriculeOfNumber(std::int64_t employee);

// Hires so many employees, paid from 1,900 to 4,899 a month.
[[nodiscard]] bool hireMany(PayrollCompany& company, std::int64_t employees);

// The same, with twelve closed months, which are those of the first one.
[[nodiscard]] bool writeYearOfPay(MonthCompany& company, std::int64_t employees);

} // namespace ravo::test
