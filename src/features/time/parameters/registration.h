// The commands, choosers and screen samples of the working-time parameters.
#pragma once

namespace ravo {

void registerWorkingTimeParameters();

} // namespace ravo
