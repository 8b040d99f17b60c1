// What a change of the plannings, or of the weekly models under them, touches.
#pragma once

namespace ravo {

// After a change to what plannings are generated from.
void annoncePlanningsGeneres();

} // namespace ravo
