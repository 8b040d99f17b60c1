#include "app/shell/start/sql_password_screen.h"

#include "core/database/sql/server/installation.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

constexpr int EcranMotDePasseSQL = 20010;
constexpr int groupe = 200;
constexpr int commandHandler = 32;
enum Champ { Compte = 1, Serveur = 2, MotDePasse = 100 };
enum Commande { Valider = 201 };

class ContexteMotDePasseSQL : public ContexteEcran {
public:
    std::optional<QString> MotDePasseSaisi;

    ContexteMotDePasseSQL(QString account, QString server)
        : account_(std::move(account)), server_(std::move(server))
    {
        bind(groupe, Compte, account_);
        bind(groupe, Serveur, server_);
        bind(groupe, MotDePasse, typed_);
        onRequest(commandHandler, [this](ScreenCall& call) {
            if (call.request == Valider)
                MotDePasseSaisi = typed_;
            return ScreenAnswer::Close;
        });
    }

private:
    QString account_;
    QString server_;
    QString typed_;
};

std::optional<QString> askPassword(const QString& account, const QString& server)
{
    const auto contexte = std::make_shared<ContexteMotDePasseSQL>(account, server);
    OuvreEcran(EcranMotDePasseSQL, contexte);
    return contexte->MotDePasseSaisi;
}

} // namespace

void initialiseSqlInstallation()
{
    ADO_InitialiseBase();
    setSqlPasswordPrompt(askPassword);
    declareScreenSample(EcranMotDePasseSQL, [] { askPassword("administrateur", "serveur,5432"); });
}

} // namespace ravo
