// Makes Qt menus from the catalogue.
#pragma once

#include "toolkit/screens/bars/menu_catalogue.h"

#include <functional>

class QAction;
class QMenu;

namespace ravo {

class TMyMDIChild;

// The action that runs a row's command; null leaves the row out.
using ActionSource = std::function<QAction*(const LigneMenu&)>;

// Appends the rows of a menu. A sub-menu left with no row, or that leads back up, is left out.
void fillMenu(QMenu& menu, int number, const ActionSource& actionOf);

// Gives an action the text, the icon and the tip of its row.
void dressAction(QAction& action, const LigneMenu& row);

// The screen's own action for a row. The first call dresses it, gives it the row's state and
// declares its key.
QAction* screenAction(TMyMDIChild& ecran, const LigneMenu& row);

} // namespace ravo
