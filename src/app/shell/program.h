// One run of the program, from its files to the main window.
#pragma once

#include "core/workstation/workstation.h"

#include <memory>

namespace ravo {

class MainWindow;
class RootWindow;

// The product folder is known, the application object exists and boxes can be shown.
class Program {
public:
    Program();
    ~Program();

    // Identifies the user and shows the main window. False when nobody came in.
    bool start();

private:
    Workstation workstation_;
    std::unique_ptr<MainWindow> window_;
    std::unique_ptr<RootWindow> root_;
};

} // namespace ravo
