// The main window's menus: the registered commands that the menus of record "MAS000" name.
#pragma once

#include <QObject>

#include <functional>
#include <map>

class QAction;
class QMainWindow;
class QMenu;

namespace ravo {

class MainMenu : public QObject {
public:
    explicit MainMenu(QMainWindow& frame);

    // Greys, removes and renames the rows to suit the company, its period and the user.
    void refresh();

    // Null for a command that no row shows.
    QAction* action(int commande) const;
    QMenu* menuOf(int commande) const;

private:
    QMainWindow& frame_;
    std::map<int, QAction*> actions_;
};

} // namespace ravo
