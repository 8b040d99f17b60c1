// The main window once the user is in: the workspace with its menus, navigation bar and status
// line.
#pragma once

#include "toolkit/windows/frame.h"

namespace ravo {

class Backdrop;
class MainMenu;
class TQNOutLookBar;
class TQNStatusBar;

class MainWindow : public TMDIWindow {
public:
    // The features have registered their commands.
    MainWindow();
    ~MainWindow() override;

    // Brings menus, navigation bar, title and status line in line with the company. It follows
    // every main command by itself.
    void refresh();

    MainMenu& menu() const { return *menu_; }
    TQNOutLookBar& navigation() const { return *navigation_; }
    Backdrop& backdrop() const { return *backdrop_; }
    TQNStatusBar& status() const { return *status_; }

private:
    void registerViewCommands();
    void PRGROOT_LigneEtat();

    MainMenu* menu_;
    TQNOutLookBar* navigation_;
    TQNStatusBar* status_;
    Backdrop* backdrop_;
};

// For a change of company or period that no main command made.
void refreshMainWindow();

} // namespace ravo
