// The program's commands by number. A feature registers its own in one function that the shell
// calls at start-up; menus show the registered ones only, and a lower folder reaches a higher one
// here.
//
//     registerCommand({.numero = 140,
//                      .prealables = {Prealable::FermerTout, Prealable::Periode},
//                      .travaux = {Travail::Bulletins},
//                      .run = BCAL_G_LanceCalculBulletins});
//
// Most commands are a report or a list, and say neither what they need nor what they exclude. A
// right code that opens a screen directly, such as 11701, is registered the same way.
#pragma once

#include "core/session/exclusions.h"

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

// What must be open; the menus grey the command until then.
enum class Besoin {
    Societe,       // a company or a user's plan
    SocieteSeule,  // a company: with a plan open, no menu has the command
    SocieteOuPlan, // a company or any plan
    Rien,
};

// Where the other users' programs see that it runs, and judge whether they must wait.
enum class Portee {
    Societe,
    ToutesLesSocietes,
    Programme, // nobody else is in the program, or comes in
    Aucune,    // nobody waits; and commands that change the company cannot be registered in it
};

// How the menus show a command. One that is not active is refused, wherever it comes from.
enum class EtatCommande { Active, Grisee, Retiree };

struct MainCommand {
    int numero = 0;
    std::vector<Prealable> prealables = {};
    Besoin besoin = Besoin::Societe;
    bool periodeOuverte = false; // greyed without one, as with Prealable::Periode
    Portee portee = Portee::Societe;
    std::vector<Travail> travaux = {};
    bool libreSurServeur = false; // `travaux` only count where no server holds the company
    // Opens a screen in the workspace (MAIN_ExecuteEcranMDI), or runs a processing to its end.
    std::function<void()> run;
    // The functions that the user must hold, if any. The first is often the number times 100.
    int droit = 0;
    int autreDroit = 0;
    // For a row whose text changes, such as a recent company. An empty text removes the row. It is
    // also asked with no company open.
    std::function<QString()> libelle = {};
    // For a condition of its own, also asked with no company open.
    std::function<EtatCommande()> etat = {};
};

// For `etat`: the row is there only if the condition holds.
inline EtatCommande retireeSauf(bool condition)
{
    return condition ? EtatCommande::Active : EtatCommande::Retiree;
}

void registerCommand(MainCommand command);

// Null when nothing has registered it.
const MainCommand* findCommand(int numero);
std::vector<int> registeredCommands();

// Runs a command as if it came from the main menu, checks and all. False when it does not exist.
bool runCommand(int numero);

// The shell's dispatcher. Without one, as in a feature's tests, runCommand() calls `run` directly.
void setCommandDispatcher(std::function<void(const MainCommand&)> dispatcher);

} // namespace ravo
