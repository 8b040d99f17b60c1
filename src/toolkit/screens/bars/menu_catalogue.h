// Menus as the message file describes them: see data/menus/README.md.
#pragma once

#include "core/forms/screen.h"

#include <QKeySequence>
#include <QString>

#include <optional>
#include <vector>

namespace ravo {

struct LigneMenu {
    QString key;      // of its record
    QString label;    // with "&" before its hot letter
    QString shortcut; // as shown: "Ctrl+Suppr"
    QString icon;
    QString help; // for the status bar
    Command command;
    int subMenu = 0;
    bool separator = false;
    bool inPopup = false;
    bool greyed = false;
    bool checked = false;
    bool hidden = false;
    bool fixed = false;

    QString plainLabel() const;
    QKeySequence keySequence() const;
};

struct DefinitionMenu {
    QString title;
    int framePosition = 0; // not 0: its rows join that menu of the main window, from 1
    std::vector<LigneMenu> rows;
};

// No title and no row when the menu does not exist.
DefinitionMenu menuDefinition(int number);

// The command rows of a menu and of its sub-menus. A sub-menu that leads back up is left out.
std::vector<LigneMenu> commandRows(int number);

struct ListeMenus {
    std::vector<int> menus;
    bool singleCommands = false; // a menu of one row is that row's command
};

// Record "MAS<screen>"; nothing when there is none.
std::optional<ListeMenus> menusOfScreen(int screen);

// The numbers of a text such as "12;13;"; anything else in it is skipped.
std::vector<int> numberList(const QString& text);

// The icon that goes with a command wherever its row names none.
QString standardIcon(int command);

} // namespace ravo
