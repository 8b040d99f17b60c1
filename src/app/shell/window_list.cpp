#include "app/shell/window_list.h"

#include "toolkit/windows/screen_window.h"

#include <QActionGroup>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QMenu>

namespace ravo {
namespace {

constexpr int lastHotDigit = 9;

void refill(QMenu& menu, QActionGroup& rows, const QMdiArea& workspace)
{
    qDeleteAll(rows.actions());
    int rank = 0;
    for (const QMdiSubWindow* window : workspace.subWindowList()) {
        TMyMDIChild* ecran = TMyMDIChild::containing(window->widget());
        const QString hot = ++rank <= lastHotDigit ? "&" : "";
        QAction* row =
            rows.addAction(hot + QString::number(rank) + ' ' + ecran->title().replace('&', "&&"));
        row->setCheckable(true);
        row->setChecked(window == workspace.currentSubWindow());
        QObject::connect(row, &QAction::triggered, ecran, [ecran] { ecran->bringForward(); });
        menu.addAction(row);
    }
}

} // namespace

void listWindowsIn(QMenu& menu, QMdiArea& workspace)
{
    menu.addSeparator();
    auto* rows = new QActionGroup(&menu);
    QObject::connect(&menu, &QMenu::aboutToShow, &workspace,
                     [&menu, rows, &workspace] { refill(menu, *rows, workspace); });
}

} // namespace ravo
