#include "toolkit/screens/bars/menu_builder.h"

#include "core/platform/switches.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/icons.h"
#include "toolkit/windows/screen_window.h"

#include <QAction>
#include <QMenu>

#include <algorithm>
#include <set>

namespace ravo {
namespace {

bool hasCommand(const QMenu& menu)
{
    return !std::ranges::all_of(menu.actions(), &QAction::isSeparator);
}

// It would open on nothing while all its rows are hidden.
void showWithItsRows(QMenu& menu)
{
    const auto follow = [&menu] {
        menu.menuAction()->setVisible(std::ranges::any_of(menu.actions(), [](const QAction* row) {
            return row->isVisible() && !row->isSeparator();
        }));
    };
    for (const QAction* row : menu.actions())
        QObject::connect(row, &QAction::visibleChanged, &menu, follow);
    follow();
}

void fill(QMenu& menu, int number, const ActionSource& actionOf, std::set<int> above)
{
    if (!above.insert(number).second)
        return;
    for (const LigneMenu& row : menuDefinition(number).rows) {
        if (row.separator) {
            menu.addSeparator();
        } else if (row.subMenu != 0) {
            QMenu* subMenu = menu.addMenu(icon(row.icon), row.label);
            fill(*subMenu, row.subMenu, actionOf, above);
            if (hasCommand(*subMenu))
                showWithItsRows(*subMenu);
            else
                delete subMenu;
        } else if (QAction* action = actionOf(row)) {
            menu.addAction(action);
        }
    }
}

// Return and Esc are only recalled by the menus: the fields and the screen handle them.
bool isScreenKey(const QKeySequence& key)
{
    return key == QKeySequence(Qt::Key_Return) || key == QKeySequence(Qt::Key_Escape);
}

} // namespace

void fillMenu(QMenu& menu, int number, const ActionSource& actionOf)
{
    fill(menu, number, actionOf, {});
    showWithItsRows(menu);
}

void dressAction(QAction& action, const LigneMenu& row)
{
    const bool hasKey = !row.shortcut.isEmpty();
    action.setText(hasKey ? row.label + '\t' + row.shortcut : row.label);
    action.setIconText(row.plainLabel());
    action.setToolTip(hasKey ? row.plainLabel() + " (" + row.shortcut + ')' : row.plainLabel());
    action.setStatusTip(ParametrePresent(u"/DAZED") ? row.key + ' ' + row.help : row.help);
    if (!row.icon.isEmpty())
        action.setIcon(icon(row.icon));
}

QAction* screenAction(TMyMDIChild& ecran, const LigneMenu& row)
{
    CommandStates& states = ecran.commands();
    QAction* action = states.action(row.command);
    if (action->objectName() == row.key)
        return action;
    action->setObjectName(row.key);
    action->setIcon(icon(standardIcon(row.command.number)));
    dressAction(*action, row);

    const int number = row.command.number;
    if (row.greyed)
        states.setEnabled(number, false);
    if (row.checked)
        states.setChecked(number, true);
    if (row.hidden)
        states.setRemoved(number, true);
    if (row.fixed)
        states.setFixed(number);
    if (const QKeySequence key = row.keySequence(); !key.isEmpty() && !isScreenKey(key))
        ecran.DeclareTouche(key, row.command);
    return action;
}

} // namespace ravo
