// What the payslip screens give to the rest of the program at start-up.
#pragma once

namespace ravo {

void registerPayslips();

} // namespace ravo
