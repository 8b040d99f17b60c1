// The command that hires, and the samples of the employee record's screens.
#pragma once

namespace ravo {

void registerEmployeeRecord();

} // namespace ravo
