#include "app/shell/start/login_screen.h"

#include "app/shell/users/connections_screen.h"
#include "core/runtime/interaction.h"
#include "core/session/users.h"
#include "core/workstation/program_files.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

constexpr int groupe = 200;
constexpr int messageRefused = 850;
enum Commande { Valider = 1, Connexions = 10 };

class ContexteIdentification : public ContexteEcran {
public:
    std::unique_ptr<UserSession> session;

    ContexteIdentification()
    {
        const std::optional<F_USER> administrator = findUser(codeAdministrateur);
        bySystemAccount_ = administrator && administrator->US_CompteSystemeParDefaut;
        bind(groupe, 1, bySystemAccount_);
        bind(groupe, 2, login_);
        bind(groupe, 3, password_);
        bind(groupe, 4, dateDeTravail_);
        bind(groupe, 5, version_);
        enabledIf(login_, [this] { return !bySystemAccount_; });
        enabledIf(password_, [this] { return !bySystemAccount_; });
        onValidate(bySystemAccount_, [](FieldCall&) { return Answer::YesRedisplay; });
        onRequest(1, [this](ScreenCall& call) { return run(call.request); });
    }

private:
    ScreenAnswer run(int request)
    {
        if (request != Valider && request != Connexions)
            return ScreenAnswer::Close;
        const std::optional<F_USER> user = authenticatedUser();
        if (!user)
            return ScreenAnswer::Redisplay; // the password is typed again where it was
        if (request == Connexions) {
            openOwnConnexions(user->US_Code);
            return ScreenAnswer::Stay;
        }
        // The screen may have waited since yesterday.
        if (dateDeTravail_ != proposee_)
            choisitDateDeTravail(dateDeTravail_);
        session = UserSession::open(*user);
        return session ? ScreenAnswer::Close : ScreenAnswer::Stay;
    }

    // The refusal does not tell a wrong name from a wrong password.
    std::optional<F_USER> authenticatedUser()
    {
        const std::optional<F_USER> user =
            bySystemAccount_ ? userBySystemAccount() : userByLogin(login_);
        if (user && authenticates(*user, password_))
            return user;
        password_.clear();
        bip_erreur();
        MAIN_AfficheMessage(Boite::Information, messageRefused);
        return std::nullopt;
    }

    bool bySystemAccount_ = false;
    QString login_;
    QString password_;
    const DayNumber proposee_ = DonneDateDeTravail();
    Day dateDeTravail_ = proposee_;
    QString version_ = programDescription();
};

} // namespace

std::unique_ptr<UserSession> OPUT_IdentifieUtilisateur()
{
    const auto contexte = std::make_shared<ContexteIdentification>();
    OuvreEcran(EcranIdentification, contexte);
    return std::move(contexte->session);
}

} // namespace ravo
