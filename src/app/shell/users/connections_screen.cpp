#include "app/shell/users/connections_screen.h"

#include "app/shell/root/opening_options.h"
#include "core/database/company/file_types.h"
#include "core/forms/lists/list_descriptor.h"
#include "core/runtime/file_names.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"
#include "core/runtime/standard_messages.h"
#include "core/session/company_processings.h"
#include "core/session/processings.h"
#include "core/session/users.h"
#include "toolkit/screens/lists/memory_rows.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_services.h"

namespace ravo {
namespace {

constexpr int groupe = 211;
constexpr int liste = 3;
constexpr int boiteDanger = 4951;
constexpr int questionStillRunning = 858;
enum Handler { Liste = 35 };
enum Commande { Retour = 200, Choisir = 202, LibererTous, Liberer, Actualiser };

QString nameOf(const QString& code)
{
    const std::optional<F_USER> user = findUser(code);
    return user ? user->US_Nom.text() : code;
}

class ContexteConnexions : public ContexteEcran {
public:
    ContexteConnexions(QString companyPath, std::optional<QString> onlyUser)
        : companyPath_(std::move(companyPath)), onlyUser_(std::move(onlyUser))
    {
        bind(groupe, 1, companyPath_);
        bind(groupe, 3, code_);
        bind(groupe, 4, name_);
        bind(groupe, 5, state_);
        onField(Liste, FieldEvents{.display = [this](FieldCall&) { return readUsers(); }});
        onRequest(1, [this](ScreenCall& call) { return run(call.request); });
    }

    void init() override
    {
        MemoryRows::declare(
            *this, liste, [this] { return int(users_.size()); },
            [this](int row) { load(users_[row]); });
    }

private:
    QString folder() const { return onlyUser_ ? QString() : companyFolderOf(companyPath_); }

    Answer readUsers()
    {
        if (!file_)
            file_ = onlyUser_ ? fichierTraitements() : PRG_X_OuvreFichierReseau(companyPath_);
        users_ = usersWithEntries(file_);
        if (onlyUser_)
            users_.removeIf([this](const QString& code) { return code != *onlyUser_; });
        SUNT_ActiveBouton(!users_.isEmpty(), Liberer);
        SUNT_ActiveBouton(!users_.isEmpty(), LibererTous);
        return Answer::Refill;
    }

    void load(const QString& code)
    {
        code_ = code;
        name_ = nameOf(code);
        state_ = connectionState(file_, folder(), code);
    }

    // The administrator's own session stays in the shared file.
    void free(const QStringList& codes)
    {
        if (!std::ranges::all_of(codes, [this](const QString& code) {
                return confirmFreeing(file_, folder(), code);
            }))
            return;
        bool freed = true;
        for (const QString& code : codes) {
            freed &= removeEntries(file_, code);
            if (!onlyUser_ && code != currentUserCode())
                freed &= removeEntries(fichierTraitements(), code);
        }
        if (freed)
            MAIN_AfficheMessage(Boite::Information, MessageStandard::ConnexionsLiberees);
    }

    void chooseCompany()
    {
        const QString path =
            DialOpen(true, maskOf(FileType::Company), {}, dossierDesSocietes(), "RVB").fullName;
        if (path.isEmpty())
            return;
        companyPath_ = path;
        file_ = {};
        SUNT_ChangeEcranActif(EcranConnexionsSociete);
    }

    ScreenAnswer run(int request)
    {
        switch (request) {
        case Choisir:
            chooseCompany();
            break;
        case Retour:
            SUNT_ChangeEcranActif(EcranChoixSocieteConnexions);
            break;
        case Liberer:
        case LibererTous:
            free(request == Liberer ? QStringList{code_} : users_);
            break;
        case Actualiser:
            break;
        default:
            return ScreenAnswer::Close;
        }
        return ScreenAnswer::Redisplay;
    }

    QString companyPath_;
    std::optional<QString> onlyUser_;
    RecordFile file_;
    QStringList users_;
    QString code_;
    QString name_;
    QString state_;
};

} // namespace

QString connectionState(const RecordFile& file, const QString& folder, const QString& code)
{
    if (!usersWithEntries(file).contains(code))
        return {};
    if (entriesAreAbandoned(file, folder, code))
        return "Programme arrêté, à libérer";
    const QString activity = activityOf(file, code);
    return activity.isEmpty() ? "Connecté" : "Connecté : " + activity;
}

bool confirmFreeing(const RecordFile& file, const QString& folder, const QString& code)
{
    return entriesAreAbandoned(file, folder, code) ||
           MAIN_AfficheMessage(boiteDanger, questionStillRunning, nameOf(code)) == Reponse::Oui;
}

void OuvreEcranUtilisateursConnectes(const QString& companyPath)
{
    OuvreEcran(companyPath.isEmpty() ? EcranChoixSocieteConnexions : EcranConnexionsSociete,
               std::make_shared<ContexteConnexions>(companyPath, std::nullopt));
}

void openOwnConnexions(const QString& code)
{
    OuvreEcran(EcranMesConnexions, std::make_shared<ContexteConnexions>(QString(), code));
}

} // namespace ravo
