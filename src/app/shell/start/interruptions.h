// Ctrl+C, a closed terminal or a shutdown must not leave the user registered as connected.
#pragma once

namespace ravo {

// From then on these signals end the program as a fatal error does, at its next turn of the event
// loop: nothing unsaved is written, and the user's entries are taken away.
void leaveOnInterruption();

} // namespace ravo
