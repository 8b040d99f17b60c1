#pragma once

namespace ravo {

// Before the program's files are opened. A failure is fatal, and says why.
void convertInstallation();

} // namespace ravo
