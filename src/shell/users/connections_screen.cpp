#include "shell/users/connections_screen.h"

#include "database/company/file_types.h"
#include "forms/lists/list_descriptor.h"
#include "runtime/file_names.h"
#include "runtime/interaction.h"
#include "runtime/program.h"
#include "session/processings.h"
#include "session/users.h"
#include "ui/windows/open_screen.h"
#include "ui/windows/screen_services.h"

namespace ravo {
namespace {

constexpr int groupe = 211;
constexpr int liste = 3;
constexpr int messageFreed = 213;
enum Handler { Suivant = 31, Liste = 35 };
enum Commande { Retour = 200, Ouvrir, Choisir, LibererTous, Liberer, Actualiser };

class ContexteConnexions : public ContexteEcran {
public:
    ContexteConnexions(QString companyPath, std::optional<QString> onlyUser)
        : companyPath_(std::move(companyPath)), onlyUser_(std::move(onlyUser))
    {
        bind(groupe, 1, companyPath_);
        bind(groupe, 3, code_);
        bind(groupe, 4, name_);
        enabledIf(Suivant, [this] { return !companyPath_.isEmpty(); });
        onField(Liste, FieldEvents{.display = [this](FieldCall&) { return readUsers(); }});
        onRequest(1, [this](ScreenCall& call) { return run(call.request); });
    }

    void init() override
    {
        SAISVARS_DeclareListe({.numero = liste, .procLigne = [this](RowRequest request) {
                                   if (request == RowRequest::Load)
                                       load(users_.value(LigneCouranteMemoire - 1));
                                   return RowAnswer::Accept;
                               }});
    }

private:
    RecordFile file() const
    {
        return onlyUser_ ? fichierTraitements() : openProcessingFile(companyFolderOf(companyPath_));
    }

    Answer readUsers()
    {
        users_ = usersWithEntries(file());
        if (onlyUser_)
            users_.removeIf([this](const QString& code) { return code != *onlyUser_; });
        SAISVARS_FixeNbLignesListe(liste, int(users_.size()));
        SUNT_ActiveBouton(!users_.isEmpty(), Liberer);
        SUNT_ActiveBouton(!users_.isEmpty(), LibererTous);
        return Answer::Refill;
    }

    void load(const QString& code)
    {
        const std::optional<F_USER> user = findUser(code);
        code_ = code;
        name_ = user ? user->US_Nom.text() : QString();
    }

    // The administrator's own session stays in the shared file.
    void free(const QStringList& codes)
    {
        bool freed = true;
        for (const QString& code : codes) {
            freed &= removeEntries(file(), code);
            if (!onlyUser_ && code != currentUserCode())
                freed &= removeEntries(fichierTraitements(), code);
        }
        if (freed)
            MAIN_AfficheMessage(Boite::Information, messageFreed);
    }

    ScreenAnswer run(int request)
    {
        switch (request) {
        case Choisir:
            if (const ChosenFile chosen = DialOpen(true, maskOf(FileType::Company), {}, {}, ".RVB");
                !chosen.fullName.isEmpty())
                companyPath_ = chosen.fullName;
            break;
        case Retour:
        case Ouvrir:
            SUNT_ChangeEcranActif(request == Ouvrir ? EcranConnexionsSociete
                                                    : EcranChoixSocieteConnexions);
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
    QStringList users_;
    QString code_;
    QString name_;
};

} // namespace

void OuvreEcranUtilisateursConnectes(const QString& companyPath)
{
    OuvreEcran(companyPath.isEmpty() ? EcranChoixSocieteConnexions : EcranConnexionsSociete,
               std::make_shared<ContexteConnexions>(companyPath, std::nullopt));
}

void ouvreMesConnexions(const QString& code)
{
    OuvreEcran(EcranMesConnexions, std::make_shared<ContexteConnexions>(QString(), code));
}

} // namespace ravo
