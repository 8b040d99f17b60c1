#include "toolkit/fields/web/web_field.h"

#include "core/platform/paths.h"
#include "toolkit/fields/web/browser.h"

#include <QApplication>
#include <QKeyEvent>
#include <QUrl>

namespace ravo {

TQNOLEWebBrowser::TQNOLEWebBrowser(TMyMDIChild& ecran, const ScreenItem& item)
    : TEditChamps(ecran, item), navigateur_(new TOLEWebBrowser)
{
    navigateur_->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    setEditor(navigateur_);
}

// The same address is not loaded again, or a redisplay would lose what was typed in the page.
void TQNOLEWebBrowser::AfficheDonnee()
{
    const QString value = donnee().text().trimmed();
    QString address = value.isEmpty() ? item().text : value;
    if (address.startsWith('.'))
        address = QUrl::fromLocalFile(productPath(address.mid(1).remove(0, 1))).toString();
    if (address.isEmpty() || address == navigateur_->adresse())
        return;
    navigateur_->FixeAdresse(address);
    navigateur_->Navigue();
}

bool TQNOLEWebBrowser::AccepteFocus() const
{
    return TEditChamps::AccepteFocus() && !navigateur_->controles().isEmpty();
}

// A click has already chosen the control.
void TQNOLEWebBrowser::PrendFocus()
{
    const QWidgetList controls = navigateur_->controles();
    if (!controls.isEmpty() && !controls.contains(QApplication::focusWidget()))
        controls.front()->setFocus(Qt::TabFocusReason);
}

QWidget* TQNOLEWebBrowser::voisin(bool next) const
{
    const QWidgetList controls = navigateur_->controles();
    const qsizetype rank = controls.indexOf(QApplication::focusWidget());
    return rank < 0 ? nullptr : controls.value(next ? rank + 1 : rank - 1);
}

bool TQNOLEWebBrowser::usesKey(const QKeyEvent& event) const
{
    const bool back = event.key() == Qt::Key_Backtab || event.modifiers() & Qt::ShiftModifier;
    return (event.key() == Qt::Key_Tab || event.key() == Qt::Key_Backtab) &&
           !(event.modifiers() & Qt::ControlModifier) && voisin(!back);
}

bool TQNOLEWebBrowser::focusNextPrevChild(bool next)
{
    QWidget* control = voisin(next);
    if (control)
        control->setFocus(next ? Qt::TabFocusReason : Qt::BacktabFocusReason);
    return control || TEditChamps::focusNextPrevChild(next);
}

TOLEWebBrowser* navigateurDe(const QWidget& ecran)
{
    for (QWidget* child : ecran.findChildren<QWidget*>()) {
        if (auto* browser = dynamic_cast<TOLEWebBrowser*>(child))
            return browser;
    }
    return nullptr;
}

} // namespace ravo
