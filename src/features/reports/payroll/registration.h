// What the payroll reports give to the rest of the program at start-up.
#pragma once

namespace ravo {

void registerPayrollReports();

} // namespace ravo
