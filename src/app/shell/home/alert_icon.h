// The icon that tells a user of his new alerts: in the desktop's notification area, or in the
// status bar where the desktop has none.
#pragma once

namespace ravo {

class MainWindow;

constexpr int CommandeMesAlertes = 506;

// Shows it when he wants it (a preference) and has new alerts in the open company; else removes it.
// A click opens his alerts and removes it too.
void reportAlertes(MainWindow& window);

} // namespace ravo
