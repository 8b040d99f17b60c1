#include "app/shell/commands/main_menu.h"

#include "app/shell/commands/command_checks.h"
#include "core/session/commands.h"
#include "toolkit/screens/bars/menu_builder.h"

#include <QMainWindow>
#include <QMenu>
#include <QMenuBar>

namespace ravo {
namespace {

constexpr int mainMenusRecord = 0;

// A menu shows, and is active, when one of its rows does and is.
void followRows(QMenu& menu, bool greyToo)
{
    bool shown = false;
    bool active = false;
    for (const QAction* row : menu.actions()) {
        if (row->menu())
            followRows(*row->menu(), true);
        shown |= row->isVisible() && !row->isSeparator();
        active |= row->isEnabled() && !row->isSeparator();
    }
    menu.menuAction()->setVisible(shown);
    menu.menuAction()->setEnabled(active || !greyToo);
}

} // namespace

MainMenu::MainMenu(QMainWindow& frame) : QObject(&frame), frame_(frame)
{
    const ActionSource actionOf = [this](const LigneMenu& row) -> QAction* {
        const int commande = row.command.number;
        if (!findCommand(commande))
            return nullptr;
        auto* action = actions_[commande] = new QAction(this);
        dressAction(*action, row);
        action->setShortcut(row.keySequence());
        connect(action, &QAction::triggered, this, [commande] { runCommand(commande); });
        return action;
    };
    for (const int number : menusOfScreen(mainMenusRecord).value_or(ListeMenus()).menus) {
        QMenu* menu = frame.menuBar()->addMenu(menuDefinition(number).title);
        menu->setParent(&frame, menu->windowFlags());
        menu->setObjectName("main menu");
        fillMenu(*menu, number, actionOf);
    }
    refresh();
}

void MainMenu::refresh()
{
    for (const auto& [commande, action] : actions_) {
        const EtatCommande etat = etatCommande(commande);
        action->setVisible(etat != EtatCommande::Retiree);
        action->setEnabled(etat == EtatCommande::Active);
        if (const auto& libelle = findCommand(commande)->libelle)
            action->setText(libelle());
    }
    for (QMenu* menu : frame_.findChildren<QMenu*>("main menu", Qt::FindDirectChildrenOnly))
        followRows(*menu, false);
}

QMenu* MainMenu::menuOf(int commande) const
{
    const QAction* row = action(commande);
    return row ? qobject_cast<QMenu*>(row->associatedObjects().value(0)) : nullptr;
}

QAction* MainMenu::action(int commande) const
{
    const auto found = actions_.find(commande);
    return found == actions_.end() ? nullptr : found->second;
}

} // namespace ravo
