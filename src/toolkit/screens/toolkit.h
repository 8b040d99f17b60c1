// Start-up of the screen toolkit.
#pragma once

namespace ravo {

// Registers the field controls and the start-up handlers. Further calls do nothing.
void initialiseToolkit();

} // namespace ravo
