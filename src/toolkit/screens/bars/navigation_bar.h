// The navigation bar, on the left of the main window: groups of shortcuts to commands and to files,
// which the user rearranges from its right-click menus. Each change is kept at once in his
// settings.
#pragma once

#include "toolkit/screens/bars/navigation_groups.h"

#include <QDockWidget>

#include <functional>
#include <optional>

class QListWidget;
class QMenu;
class QToolBox;

namespace ravo {

class TQNOutLookBar : public QDockWidget {
public:
    // What the shell provides.
    struct Services {
        std::function<NavigationGroups()> defaultGroups;
        std::function<std::optional<NavigationItem>()> chooseFunction;
        std::function<bool(int command)> isEnabled;
        std::function<void(int command)> run;
        std::function<bool(int command)> isOpen; // the user is in a window that it opened
    };

    TQNOutLookBar(Services services, QWidget* parent);

    // Reads the user's groups, else the default ones, and whether he wants the bar shown.
    void Charge();
    void RafraichitEtats();
    // Marks the function in which the user is.
    void MontreOuverte();
    // Shows or hides the bar, and remembers it.
    void Affiche(bool shown);

    const NavigationGroups& groups() const { return groups_; }

    // The right-click menus of a group and of one of its items.
    void fillGroupMenu(QMenu& menu, int group);
    void fillItemMenu(QMenu& menu, int group, int item);

private:
    void rebuild(int current);
    void commit(int current);
    QListWidget* makeView(int group);
    void showMenu(int group, int item, const QPoint& where);
    void activate(const NavigationItem& item);
    bool askName(const QString& title, QString& name);
    void addChange(QMenu& menu, const QString& text, bool enabled, int current,
                   std::function<bool()> change);

    Services services_;
    NavigationGroups groups_;
    QToolBox* box_ = nullptr;
};

} // namespace ravo
