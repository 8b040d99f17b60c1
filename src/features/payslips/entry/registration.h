// Puts payslip entry and the pay assistant on the menus, and gives the calculation its screens.
#pragma once

namespace ravo {

void registerPayslipEntry();

} // namespace ravo
