// The commands of one screen: one QAction each, shared by its menus, toolbars and keys, so that
// greying a command greys them all.
#pragma once

#include "core/forms/screen.h"

#include <QString>

#include <map>

class QAction;

namespace ravo {

class TMyMDIChild;

// In MENU_ActiveCommande: every command of the screen.
constexpr int toutesCommandes = 256;

class CommandStates {
public:
    explicit CommandStates(TMyMDIChild& ecran) : ecran_(ecran) {}

    // Made at first use, in the state that its number was last given; triggering it runs the
    // command. A "fixed" action (see setFixed) is never greyed nor checked.
    QAction* action(Command command);
    void setFixed(int number);

    // A number stands for the screen command and the field command alike.
    void setEnabled(int number, bool enabled);
    void setChecked(int number, bool checked);
    void setRemoved(int number, bool removed);
    // Greys it whatever setEnabled() says.
    void setWithheld(int number, bool withheld);
    void setText(int number, const QString& text);

    // Every command is enabled, unchecked, present and no longer withheld.
    void reset();

    // Neither greyed, nor withheld, nor removed.
    bool available(int number) const;
    bool removed(int number) const;

private:
    struct State {
        bool enabled = true;
        bool checked = false;
        bool checkable = false;
        bool removed = false;
        bool fixed = false;
        bool withheld = false;
        QString text;
        std::map<Command::Kind, QAction*> actions;
    };

    State& state(int number);
    void apply(const State& state);

    TMyMDIChild& ecran_;
    std::map<int, State> states_;
    bool enabledByDefault_ = true;
};

// These act on the running screen, else on the active one.
void MENU_ActiveCommande(bool active, int commande);
void MENU_CocheCommande(bool cochee, int commande);
void MENU_RetireCommande(bool retiree, int commande);
void MENU_RenommeCommande(const QString& texte, int commande);

} // namespace ravo
