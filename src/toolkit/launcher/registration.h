// What the launcher of reports and batches gives to the rest of the program at start-up.
#pragma once

namespace ravo {

void registerReportLauncher();

} // namespace ravo
