#pragma once

namespace ravo {

// After a change of what a payslip is calculated from: tells the user that those of the month which
// are already calculated keep the former amounts.
void signaleBulletinsCalcules();

} // namespace ravo
