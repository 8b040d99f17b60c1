// Gives every screen the toolbar, the menus, the right-click menu, the keys and the status bar that
// its description names.
#pragma once

#include <QList>

class QMainWindow;
class QMdiArea;
class QMenu;

namespace ravo {

class TMyMDIChild;
class TQNStatusBar;
class TToolbar;

// Also registers the explorer bar's field type.
void installScreenBars();

// Null for a screen that has none.
TToolbar* toolbarOf(const TMyMDIChild& ecran);
TQNStatusBar* statusBarOf(const TMyMDIChild& ecran);
QList<QMenu*> menusOf(const TMyMDIChild& ecran);

// From then on the main window's menu bar also shows the menus of the workspace's active screen.
void mergeScreenMenus(QMainWindow& frame, QMdiArea& workspace);

} // namespace ravo
