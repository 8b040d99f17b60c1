// The one way from a menu, a key or the navigation bar to a main command: its checks, its
// registration as a running processing, its preliminary steps, then the feature's own routine.
#pragma once

#include "core/session/commands.h"

namespace ravo {

void PRGROOT_ExecuteCommande(const MainCommand& command);

// The command that opened the active window, or a window that led to it; 0 for none.
int commandeOuverte();

// The command that a right code stands for: 11700 is command 117, 11701 is itself.
int commandOfRightCode(int code);

} // namespace ravo
