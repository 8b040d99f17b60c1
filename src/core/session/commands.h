// The program's commands by number. A feature registers its own in one function that the shell
// calls at start-up; menus show the registered ones only, and a lower folder reaches a higher one
// here.
//
//     registerCommand({.numero = 140,
//                      .prealables = {Prealable::FermerTout, Prealable::Periode},
//                      .run = BCAL_G_LanceCalculBulletins});
//
// A right code that opens a screen directly, such as 11701, is registered the same way, and the
// shell checks that right.
#pragma once

#include <QString>

#include <functional>
#include <vector>

namespace ravo {

// What the shell sees to, in this order, before it runs the command.
enum class Prealable {
    FermerTout,   // every screen of the workspace agrees to close
    Societe,      // the company is ready to be worked on
    Periode,      // so it is, and a pay period is open
    EspaceDisque, // some room is left on the disk
};

struct MainCommand {
    int numero = 0;
    std::vector<Prealable> prealables;
    // Opens a screen in the workspace (MAIN_ExecuteEcranMDI), or runs a processing to its end.
    std::function<void()> run;
    // A function that the user must hold besides those that the shell checks by itself.
    int droit = 0;
    // For a row whose text changes, such as a recent company. An empty text removes the row. It is
    // also asked with no company open.
    std::function<QString()> libelle;
};

void registerCommand(MainCommand command);

// Null when nothing has registered it.
const MainCommand* findCommand(int numero);
std::vector<int> registeredCommands();

// Runs a command as if it came from the main menu, checks and all. False when it does not exist.
bool runCommand(int numero);

// The shell's dispatcher. Without one, as in a feature's tests, runCommand() calls `run` directly.
void setCommandDispatcher(std::function<void(const MainCommand&)> dispatcher);

} // namespace ravo
