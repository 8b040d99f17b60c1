#include "app/shell/home/portal.h"

#include "app/shell/root/recent_companies.h"
#include "core/platform/paths.h"
#include "core/runtime/program.h"
#include "core/session/commands.h"
#include "core/session/company_paths.h"
#include "core/session/installation_settings.h"
#include "core/session/users.h"
#include "toolkit/fields/web/browser.h"
#include "toolkit/fields/web/web_field.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_window.h"

#include <QFileInfo>
#include <QUrl>
#include <QUrlQuery>

namespace ravo {
namespace {

class TObjPortailRH : public ContexteStandard {
public:
    explicit TObjPortailRH(const RecentCompanies& recent) : recent_(recent)
    {
        bind("page", page_);
        onField(page_, [this](FieldCall&) {
            page_ = adresse();
            return Answer::Yes;
        });
    }

    void init() override
    {
        ContexteStandard::init();
        if (auto* page = navigateurDe(static_cast<TMyMDIChild&>(ecran())))
            page->FixeSurAvantNavigation([](const QUrl& link) {
                const int command = parametreDuLien(link, "M");
                if (command != 0)
                    QMetaObject::invokeMethod(
                        qApp, [command] { runCommand(command); }, Qt::QueuedConnection);
                return command == 0;
            });
    }

private:
    // Each value is escaped by itself.
    QString adresse() const
    {
        constexpr int shown = 5;
        const std::optional<F_USER> user = findUser(currentUserCode());
        QUrlQuery query;
        const auto add = [&query](const QString& name, const QString& value) {
            query.addQueryItem(name, QString::fromUtf8(QUrl::toPercentEncoding(value)));
        };
        add("userpaie", user ? user->US_Nom.text() : QString());
        add("urlwk", adresseWebDuPortail());
        for (int rank = 0; rank < std::min<int>(shown, int(recent_.paths().size())); ++rank) {
            const QString path = recent_.paths()[rank];
            add(QString("S%1").arg(rank + 1), lastKnownName(path));
            add(QString("P%1").arg(rank + 1), QFileInfo(path).path());
        }
        QUrl page = QUrl::fromLocalFile(productPath("Accueil/accueilPaie.htm"));
        page.setQuery(query);
        return page.toString(QUrl::FullyEncoded);
    }

    const RecentCompanies& recent_;
    QString page_;
};

} // namespace

TMyMDIChild* openPortail(const RecentCompanies& recent)
{
    const auto contexte = std::make_shared<TObjPortailRH>(recent);
    OuvreEcran(EcranPortail, contexte, {.workspace = true});
    return contexte->isOpen() ? static_cast<TMyMDIChild*>(&contexte->ecran()) : nullptr;
}

void declarePortalSample()
{
    declareScreenSample(EcranPortail, [] {
        static const RecentCompanies recent;
        openPortail(recent);
    });
}

} // namespace ravo
