// The screen in which a user waits for a reservation that another one holds.
#pragma once

namespace ravo {

// Makes MAIN_Reserve open it.
void installWaitingScreen();

} // namespace ravo
