#include "toolkit/fields/web/web_field.h"

#include "core/platform/paths.h"
#include "toolkit/fields/web/browser.h"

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

TOLEWebBrowser* navigateurDe(const QWidget& ecran)
{
    for (QWidget* child : ecran.findChildren<QWidget*>()) {
        if (auto* browser = dynamic_cast<TOLEWebBrowser*>(child))
            return browser;
    }
    return nullptr;
}

} // namespace ravo
