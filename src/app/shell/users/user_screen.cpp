#include "app/shell/users/user_screen.h"

#include "app/shell/users/account_chooser.h"
#include "core/database/audit/audit_trail.h"
#include "core/database/read_guard.h"
#include "core/runtime/interaction.h"
#include "core/runtime/standard_messages.h"
#include "core/runtime/text_forms.h"
#include "core/session/rights_files.h"
#include "core/session/users.h"
#include "toolkit/screens/standard/record_context.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

constexpr int groupe = 200;
enum Handler { MotDePasse = 3, Reaffiche = 5 };
enum Message { CodeInvalide = 852, ConnexionUtilisee, ConfirmationFausse, NomManquant };

QString firstFreeCode()
{
    QString code = "AAA";
    while (findUser(code)) {
        int position = 2;
        while (position > 0 && code[position] == 'Z')
            code[position--] = 'A';
        code[position] = QChar(code[position].unicode() + 1);
    }
    return code;
}

class ContexteUtilisateur : public ContexteFiche {
public:
    ContexteUtilisateur(const OptionsFiche& options, const F_USER* model)
    {
        if (model)
            model_ = *model;
        bind(groupe, 1, user_.US_Code);
        bind(groupe, 2, user_.US_Nom);
        bind(groupe, 3, password_);
        bind(groupe, 4, confirmation_);
        bind(groupe, 5, withoutPassword_);
        bind(groupe, 6, user_.US_Suivi);
        bind(groupe, 7, user_.US_AssistantEnAttente);
        bind(groupe, 8, user_.US_CompteSysteme);
        bind(groupe, 9, user_.US_Connexion);
        bind(groupe, 10, user_.US_CompteSystemeParDefaut);
        bind(groupe, 11, note_);

        onField(
            user_.US_Code,
            {.display = [this](FieldCall&) { return creating() ? Answer::Yes : Answer::Disabled; },
             .validate = [this](FieldCall& call) { return takeCode(call); }});
        enabledIf(MotDePasse, [this] { return !user_.US_CompteSysteme && !withoutPassword_; });
        onValidate(user_.US_Connexion, [this](FieldCall& call) {
            return call.zoom() ? pickAccount(call) : Answer::Yes;
        });
        visibleIf(user_.US_Suivi, [this] { return SUIVI_Actif() || user_.US_Suivi; });
        visibleIf(user_.US_CompteSystemeParDefaut, [this] { return isTheAdministrator(); });
        onValidate(Reaffiche, [](FieldCall&) { return Answer::YesRedisplay; });

        FSS_G_InitContexteFiche(file_, {reinterpret_cast<std::uint8_t*>(&user_), sizeof user_},
                                options);
        FSS_G_FixeAgrandissement(100);
        beforeSaving(
            [this](CommandCall& call) { return isComplete() ? Check::GoOn : call.stay(); });
        whileSaving([this] { return saveAccess(); });
    }

private:
    bool isTheAdministrator() const { return !creating() && user_.US_Code.isBlank(); }

    void newRecord() override
    {
        user_ = model_.value_or(nouvelUtilisateur());
        user_.NoEnreg = 0;
        user_.US_Nom.clear();
        user_.US_CompteSysteme = 0;
        user_.US_AssistantEnAttente = 1;
        user_.US_Connexion = user_.US_Code = firstFreeCode();
    }

    void recordLoaded() override
    {
        password_.clear();
        confirmation_.clear();
        hadNoPassword_ = !creating() && userHasNoPassword(user_.US_Code);
        // His system account kept the others out: without it, he must be given a password.
        enteredFreely_ = withoutPassword_ = hadNoPassword_ && !user_.US_CompteSysteme;
        note_ = noteOfThePassword();
        setSubtitle(user_.US_Nom);
    }

    QString noteOfThePassword() const
    {
        if (creating())
            return model_ ? "Il recevra les droits de " + model_->US_Nom.text() + '.'
                          : "Il ne pourra d'abord qu'ouvrir une société : accordez-lui le reste "
                            "par « Droits ».";
        if (enteredFreely_)
            return "Sans mot de passe, n'importe qui peut entrer sous ce nom.";
        return hadNoPassword_
                   ? "Pour qu'il se connecte sans son compte système, donnez-lui un mot de passe."
                   : "Laissez ces deux champs vides pour garder le mot de passe actuel.";
    }

    bool otherChanges() override
    {
        return !password_.isEmpty() || withoutPassword_ != enteredFreely_;
    }

    void beforeWrite() override
    {
        if (isTheAdministrator() && !user_.US_CompteSysteme)
            user_.US_Connexion.clear();
    }

    Answer takeCode(FieldCall& call)
    {
        const QString code = call.value.text().toUpper();
        if (!creating() || !isFreeCode(code))
            return yesIf(!creating());
        if (user_.US_Connexion == user_.US_Code.text().trimmed())
            user_.US_Connexion = code.trimmed();
        call.value.setText(fixedWidth(code, 3));
        return Answer::YesRedisplay;
    }

    Answer pickAccount(FieldCall& call)
    {
        if (const std::optional<SystemAccount> account = chooseCompteSysteme()) {
            call.value.setText(account->login);
            user_.US_CompteSysteme = 1;
            if (!account->fullName.isEmpty())
                user_.US_Nom = account->fullName;
        }
        return Answer::YesRedisplay;
    }

    static bool refuse(int message)
    {
        MAIN_AfficheMessage(Boite::Information, message);
        return false;
    }

    static bool isFreeCode(const QString& code)
    {
        if (!isValidUserCode(code))
            return refuse(CodeInvalide);
        const ReadGuard reads; // the user is told of a damaged file
        return isFreeUserCode(code) || (!reads.failed() && refuse(MessageStandard::CodeUtilise));
    }

    bool isComplete() const
    {
        if (creating() && !isFreeCode(user_.US_Code))
            return false;
        const bool needsLogin = !isTheAdministrator() || user_.US_CompteSysteme;
        if (user_.US_Nom.isBlank() || (needsLogin && user_.US_Connexion.isBlank()))
            return refuse(NomManquant);
        const auto namesake = userSigningOnAs(user_.US_CompteSysteme, user_.US_Connexion);
        if (needsLogin && namesake && namesake->US_Code != user_.US_Code)
            return refuse(ConnexionUtilisee);
        const bool needsPassword = !user_.US_CompteSysteme && !withoutPassword_;
        const bool hasOne = !password_.isEmpty() || (!creating() && !hadNoPassword_);
        return !needsPassword || (hasOne && password_ == confirmation_) ||
               refuse(ConfirmationFausse);
    }

    // A password that is not typed again stays as it is.
    bool saveAccess() const
    {
        const QString code = user_.US_Code;
        if (creating() &&
            !(model_ ? UFILED_CopieDroits(model_->US_Code, code) : UFILED_CreeDroitsDefaut(code)))
            return false;
        if (withoutPassword_)
            return setUserPassword(code, {});
        return (password_.isEmpty() && !creating()) || setUserPassword(code, password_);
    }

    File<F_USER> file_ = OPUT_OuvreFichierUtilisateurs();
    F_USER user_;
    std::optional<F_USER> model_;
    QString password_;
    QString confirmation_;
    QString note_;
    bool withoutPassword_ = false;
    bool hadNoPassword_ = false;
    bool enteredFreely_ = false;
};

} // namespace

void createUtilisateur(const F_USER* model)
{
    const OptionsFiche options{.mode = ModeFiche::Creation};
    OuvreEcran(EcranFicheUtilisateur, std::make_shared<ContexteUtilisateur>(options, model));
}

void editUtilisateur(const F_USER& user, int ecran)
{
    const OptionsFiche options{.record = user.NoEnreg};
    OuvreEcran(ecran, std::make_shared<ContexteUtilisateur>(options, nullptr));
}

} // namespace ravo
