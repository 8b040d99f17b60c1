// The box that tells of a fatal error. The program that failed can no longer be trusted with a
// window, and must not keep its locks while the user reads: a fresh one takes its place to show it.
#pragma once

namespace ravo {

// From now on a fatal error shows its box, if there is a display.
void showFatalErrors();

// First of all in main(). True when this run was only for that box, which has then been closed.
bool runFatalBox(int argc, char** argv);

} // namespace ravo
