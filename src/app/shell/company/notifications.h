// How the open screens hear of records that changed: from the engine, from the company's message
// file for the program's own files, and from the SQL layer after a write on this workstation.
#pragma once

namespace ravo {

// Fills the hooks of the database layer and of the lists, for its lifetime.
class ScreenNotifications {
public:
    ScreenNotifications();
    ~ScreenNotifications();
    ScreenNotifications(const ScreenNotifications&) = delete;
};

// The message file of the open company. Without it, nothing is exchanged and nothing is said.
void PRG_X_OuvreFichierCourrier();
void PRG_X_FermeFichierCourrier();

} // namespace ravo
