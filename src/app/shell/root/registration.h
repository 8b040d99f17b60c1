// The commands of the root window, and the samples of its screens.
#pragma once

namespace ravo {

void registerRoot();

} // namespace ravo
