#include "toolkit/screens/bars/screen_bars.h"

#include "toolkit/screens/bars/explorer_bar.h"
#include "toolkit/screens/bars/status_bar.h"
#include "toolkit/screens/bars/toolbar.h"
#include "toolkit/screens/bars/workspace_icon.h"
#include "toolkit/windows/field_control.h"
#include "toolkit/windows/screen_window.h"

#include <QMainWindow>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QMenu>
#include <QMenuBar>

#include <algorithm>

namespace ravo {
namespace {

const char* const screenMenuName = "screen menu";
const char* const framePositionProperty = "framePosition";
const char* const barCommandProperty = "barCommand"; // its only row stands in the bar itself

// Shows one screen's menus in the main window's menu bar, before its last menu.
class MenuMerger : public QObject {
public:
    MenuMerger(QMainWindow& frame, QMdiArea& workspace)
        : QObject(&workspace), frame_(frame), workspace_(workspace)
    {
        connect(&workspace, &QMdiArea::subWindowActivated, this, [this] { merge(); });
    }

    void merge()
    {
        for (const auto& [holder, action] : std::exchange(merged_, {})) {
            if (holder && action)
                holder->removeAction(action);
        }
        const QMdiSubWindow* window = workspace_.currentSubWindow();
        const TMyMDIChild* ecran = window ? TMyMDIChild::containing(window->widget()) : nullptr;
        if (!ecran)
            return;
        const QList<QAction*> own = frame_.menuBar()->actions();
        for (QMenu* menu : menusOf(*ecran)) {
            const QAction* host = own.value(menu->property(framePositionProperty).toInt() - 1);
            if (host && host->menu())
                std::ranges::for_each(menu->actions(),
                                      [&](QAction* row) { add(*host->menu(), row); });
            else if (menu->property(barCommandProperty).toBool())
                add(*frame_.menuBar(), menu->actions().first(), own.value(own.size() - 1));
            else
                add(*frame_.menuBar(), menu->menuAction(), own.value(own.size() - 1));
        }
    }

    QWidget& workspace() const { return *workspace_.viewport(); }

private:
    void add(QWidget& holder, QAction* action, QAction* before = nullptr)
    {
        holder.insertAction(before, action);
        merged_.emplace_back(&holder, action);
    }

    QMainWindow& frame_;
    QMdiArea& workspace_;
    std::vector<std::pair<QPointer<QWidget>, QPointer<QAction>>> merged_;
};

QPointer<MenuMerger> merger;

// A list or a grid whose screen gives the right click no row of its own offers the first menu.
void offerFirstMenu(TMyMDIChild& ecran, const QPoint& position)
{
    const TEditChamps* field = TEditChamps::containing(ecran.childAt(position));
    const FieldKind kind = field ? field->descripteur().TypeChamp : FieldKind::None;
    if ((kind == FieldKind::List || kind == FieldKind::Grid) && !menusOf(ecran).isEmpty())
        menusOf(ecran).first()->popup(ecran.mapToGlobal(position));
}

void buildMenus(TMyMDIChild& ecran, const ListeMenus& listed, const ActionSource& actionOf)
{
    for (QMenu* old : menusOf(ecran)) {
        old->setObjectName({});
        old->clear();
        old->menuAction()->setVisible(false);
        old->deleteLater();
    }
    for (QAction* old : ecran.actions())
        ecran.removeAction(old);

    for (const int number : listed.menus) {
        const DefinitionMenu definition = menuDefinition(number);
        auto* menu = new QMenu(definition.title, &ecran);
        menu->setObjectName(screenMenuName);
        menu->setProperty(framePositionProperty, definition.framePosition);
        fillMenu(*menu, number, actionOf);
        menu->setProperty(barCommandProperty, listed.singleCommands && menu->actions().size() == 1);
        for (const LigneMenu& row : commandRows(number)) {
            if (row.inPopup)
                ecran.addAction(actionOf(row));
        }
    }
    QObject::disconnect(&ecran, &QWidget::customContextMenuRequested, nullptr, nullptr);
    ecran.setContextMenuPolicy(ecran.actions().isEmpty() ? Qt::CustomContextMenu
                                                         : Qt::ActionsContextMenu);
    QObject::connect(&ecran, &QWidget::customContextMenuRequested, &ecran,
                     [&ecran](const QPoint& position) { offerFirstMenu(ecran, position); });
}

// A modal screen has no menu bar, so its toolbar ends with the menus that hold more than it shows.
void offerMenus(TToolbar& toolbar, const QList<QMenu*>& menus)
{
    const QList<QAction*> shown = toolbar.actions();
    const auto isShown = [&](QAction* row) { return row->isSeparator() || shown.contains(row); };
    for (QMenu* menu : menus) {
        if (!std::ranges::all_of(menu->actions(), isShown))
            toolbar.addMenuButton(*menu);
    }
}

void decorate(TMyMDIChild& ecran)
{
    const ActionSource actionOf = [&ecran](const LigneMenu& row) {
        return screenAction(ecran, row);
    };
    BarDefinition bar = barDefinition(ecran.Entete().ToolbarName);
    const std::optional<ListeMenus> listed = menusOfScreen(ecran.NumeroEcran());
    buildMenus(ecran, listed.value_or(ListeMenus{bar.menus}), actionOf);

    if (listed)
        bar.menus.insert(bar.menus.begin(), listed->menus.begin(), listed->menus.end());
    bar.tools = toolsOfLayout(ecran.NumeroEcran(), bar.tools);
    TToolbar* toolbar = nullptr;
    if (!bar.tools.empty()) {
        toolbar =
            new TToolbar(bar, actionOf, [&ecran](Command sent) { ecran.TraiteCommande(sent); });
        if (ecran.modal())
            offerMenus(*toolbar, menusOf(ecran));
    }
    ecran.setBand(TMyMDIChild::Band::Top, toolbar);

    const std::vector<VoletBarreEtat> panes = barDefinition(ecran.Entete().StatusbarName).panes;
    ecran.setBand(TMyMDIChild::Band::Bottom, panes.empty() ? nullptr : new TQNStatusBar(panes));
    if (merger && !ecran.modal()) {
        merger->merge();
        ChargeIconesEcran(merger->workspace(), ecran);
    }
}

} // namespace

void installScreenBars()
{
    setScreenDecorator(decorate);
    SAISVARS_FixeFabriqueType(FieldKind::ExplorerBar, factoryOf<TQNExplorerBar>());
}

TToolbar* toolbarOf(const TMyMDIChild& ecran)
{
    return dynamic_cast<TToolbar*>(ecran.band(TMyMDIChild::Band::Top));
}

TQNStatusBar* statusBarOf(const TMyMDIChild& ecran)
{
    return dynamic_cast<TQNStatusBar*>(ecran.band(TMyMDIChild::Band::Bottom));
}

QList<QMenu*> menusOf(const TMyMDIChild& ecran)
{
    return ecran.findChildren<QMenu*>(screenMenuName, Qt::FindDirectChildrenOnly);
}

void mergeScreenMenus(QMainWindow& frame, QMdiArea& workspace)
{
    delete merger;
    merger = new MenuMerger(frame, workspace);
}

} // namespace ravo
