// The run that works out the month's indicators, or removes them.
#pragma once

namespace ravo {

void BILSOC_LanceCalcul(bool efface);

} // namespace ravo
