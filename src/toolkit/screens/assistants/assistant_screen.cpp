#include "toolkit/screens/assistants/assistant_screen.h"

#include "core/platform/archives.h"
#include "core/platform/paths.h"
#include "core/runtime/exceptions.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"
#include "core/runtime/standard_messages.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_services.h"

#include <QDir>
#include <QScopeGuard>

namespace ravo {

namespace {

enum Champ { Reponse_ = 20, BoutonPrecedent = 30, BoutonSuivant, BoutonTerminer };
enum CommandeAssistant { Precedent = 200, Suivant = 201 };
constexpr int premierGroupe = 200;
constexpr int dernierGroupe = 202;
constexpr int messageArchive = 429;

void emptyFolder(const QString& path)
{
    QDir folder(path);
    for (const QString& file : folder.entryList(QDir::Files | QDir::Hidden))
        folder.remove(file);
}

} // namespace

EcranAssistant::EcranAssistant(const QString& liens, int premiere,
                               std::unique_ptr<TLstReponse> reponses)
    : moteur_(liens, premiere, std::move(reponses)),
      dossier_(withFinalSlash(QFileInfo(liens).path()))
{
    moteur_.reponses().ChargeReponses();
    for (int groupe = premierGroupe; groupe <= dernierGroupe; ++groupe)
        bindGroup(groupe, [this, groupe](int numero) {
            Byte& value = valeurs_[{groupe, numero}];
            value = Byte(moteur_.reponses().Valeur(NomReponseChamp(groupe, numero)));
            return ValueRef(value);
        });
    onValidate(Reponse_, [this](FieldCall& call) {
        modifie_ |= call.changed();
        moteur_.reponses().FixeValeur(NomReponseChamp(call.field.CodeFile, call.field.CodeChamp),
                                      int(call.value.integer()));
        return Answer::Yes;
    });
    bind("page", page_);
    onField(page_, [this](FieldCall&) {
        page_ = dossier_ + moteur_.page().section(u'\\', -1).section(u'/', -1);
        return Answer::Yes;
    });
    visibleIf(BoutonPrecedent, [this] { return !moteur_.estPremiere(); });
    visibleIf(BoutonSuivant, [this] { return !moteur_.estDerniere(); });
    visibleIf(BoutonTerminer, [this] { return moteur_.estDerniere(); });
    FIN_STD_DeclareCommande(Commande::Valider, [this] { return finish(); });
    FIN_STD_DeclareCommande(Commande::Fermer, [this] { return leave(); });
    FIN_STD_DeclareCommande(Precedent, [this] {
        moteur_.EcranPrecedent();
        return show();
    });
    FIN_STD_DeclareCommande(Suivant, [this] {
        moteur_.EcranSuivant();
        return show();
    });
}

ScreenAnswer EcranAssistant::show()
{
    if (moteur_.ecran() != ecran().NumeroEcran())
        SUNT_ChangeEcranActif(moteur_.ecran());
    return ScreenAnswer::RedisplayFirstField;
}

ScreenAnswer EcranAssistant::finish()
{
    if (!moteur_.reponses().SauveReponses()) {
        MAIN_AfficheMessage(Boite::Information, MessageStandard::EcritureRefusee);
        return ScreenAnswer::Stay;
    }
    Termine();
    return ScreenAnswer::Close;
}

ScreenAnswer EcranAssistant::leave()
{
    const int answer = modifie_ ? MAIN_AfficheBoite(Boite::Enregistrer) : int(Reponse::Abandonner);
    if (answer == Reponse::Enregistrer)
        return finish();
    if (answer != Reponse::Abandonner)
        return ScreenAnswer::Stay;
    Abandonne();
    return ScreenAnswer::Close;
}

void startAssistant(
    const QString& archive,
    const std::function<std::shared_ptr<EcranAssistant>(const QString& dossier)>& cree)
{
    const QString dossier = productPath("Util/TempA" + userFileTag()) + '/';
    QDir().mkpath(dossier);
    emptyFolder(dossier);
    const auto cleaning = qScopeGuard([&] { emptyFolder(dossier); });
    if (!extractArchive(productPath(archive + ".DAZ"), dossier)) {
        MAIN_AfficheMessage(Boite::Information, messageArchive, archive);
        return;
    }
    try {
        const std::shared_ptr<EcranAssistant> assistant = cree(dossier);
        OuvreEcran(assistant->premierEcran(), assistant, {.alwaysModal = true});
    } catch (const Error& error) {
        MAIN_AfficheMessage(Boite::Information, messageArchive, error.reason());
    }
}

void declareNextPages(const std::vector<int>& ecrans)
{
    for (std::size_t page = 1; page < ecrans.size(); ++page)
        declareScreenSample(ecrans[page], ecrans[page - 1], {.number = Suivant});
}

} // namespace ravo
