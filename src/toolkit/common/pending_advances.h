// Before payslips are printed, or their net is paid: an advance that they don't take back would be
// paid twice.
#pragma once

#include <QStringList>

namespace ravo {

// Names those employees, and says what to run. False when the user gives up.
[[nodiscard]] bool acceptsPendingAdvances(const QStringList& salaries);

} // namespace ravo
