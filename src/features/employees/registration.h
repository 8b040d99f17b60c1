// Registers the commands, choosers and slots of the employee screens.
#pragma once

namespace ravo {

void registerEmployees();

} // namespace ravo
