#include "app/shell/company/plan_installation.h"

#include "core/database/company/bases.h"
#include "core/datamodel/company/company_opening.h"
#include "core/forms/marks/marked_set.h"
#include "core/maintenance/company/company_lists.h"
#include "core/maintenance/company/plan_package.h"
#include "core/platform/paths.h"
#include "core/runtime/file_names.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/commands.h"
#include "core/session/reservations.h"
#include "core/session/run_mode.h"
#include "features/parameters/models/models.h"
#include "toolkit/preview/documents.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/screens/standard/standard_screen.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/open_screen.h"
#include "toolkit/windows/screen_services.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QScopeGuard>

namespace ravo {
namespace {

enum Ecran { Installation = 1045, Resultat = 1046 };
enum CommandeInstallation { Telecharger = 201, VoirDossier = 203, DepuisUnFichier = 205 };
constexpr int commandePrincipale = 23;
constexpr int droitInstallation = 2300;
constexpr int fonctionReservee = 2502;
constexpr int messageSocieteOuverte = 447;
constexpr int erreurNonInstalle = 53;
constexpr int libelleCheminServeur = 41;
constexpr int etatsDuMessage = 329;

// The lines of message 329, by their letter.
enum class Etat {
    Telechargement = 1,
    Installation,
    Installe,
    TelechargementInutilisable,
    TelechargementEchoue,
    FichierInutilisable,
    SansDocuments,
    AutreNom,
};

class NouveauPlan : public ContexteStandard {
public:
    NouveauPlan()
    {
        constexpr int siInstalle = 22;
        bind("etat", etat_);
        onField(siInstalle, {.display = [this](FieldCall&) {
                    SUNT_ActiveBouton(installe_, VoirDossier);
                    return Answer::Yes;
                }});
        for (const int commande : {int(Telecharger), int(DepuisUnFichier)}) {
            FIN_STD_DeclareCommande(commande, [this, commande] {
                if (GSOC_BasesOuvertes() &&
                    MAIN_AfficheMessage(Boite::Question, messageSocieteOuverte) != Reponse::Oui)
                    return ScreenAnswer::Stay;
                // Nobody else changes the plans meanwhile.
                if (const Reservation reservation = ReserveFonction(fonctionReservee))
                    commande == Telecharger ? telecharge() : takeFile();
                else
                    MERREUR(erreurNonInstalle);
                return ScreenAnswer::Redisplay;
            });
        }
        FIN_STD_DeclareCommande(VoirDossier, [] {
            OuvreDocument(QFileInfo(cheminPlanStandard()).path());
            return ScreenAnswer::Stay;
        });
    }

private:
    void display(Etat etat)
    {
        const QString ligne =
            programText(textKey(u"AB", etatsDuMessage, 3) + QChar(u'@' + int(etat)));
        etat_ = etat == Etat::AutreNom ? etat_ + ligne : ligne;
        ReappliqueModes(*this, {0});
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
    }

    void telecharge()
    {
        display(Etat::Telechargement);
        const QString paquet = QFileInfo(cheminPlanStandard()).path() + "/" + nomDuPaquet();
        const bool arrive = [&] {
            const Sablier wait;
            return TelechargeFichier(LibelleCodeC(libelleCheminServeur) + nomDuPaquet(), paquet);
        }();
        if (arrive)
            installe(paquet, Etat::TelechargementInutilisable);
        else
            display(Etat::TelechargementEchoue);
    }

    void takeFile()
    {
        etat_.clear();
        const std::optional<QString> paquet =
            interaction().chooseFile({.kind = FileRequest::Open,
                                      .title = "Paquet de plans de paie",
                                      .start = nomDuPaquet(),
                                      .filter = "Paquets (*.zip *.ZIP)"});
        if (!paquet)
            return;
        const QFileInfo file(*paquet);
        if (file.fileName().toUpper().contains(nomDuPaquet().toUpper()))
            return installe(*paquet, Etat::FichierInutilisable);
        etat_ = file.fileName();
        display(Etat::AutreNom);
    }

    void installe(const QString& paquet, Etat echec)
    {
        display(Etat::Installation);
        const InstallationPaquet issue = [&] {
            const Sablier wait;
            // The open plan is left for the time of its replacement.
            const QString plan =
                modeExecution() == ModeExecution::PlanStandard ? GSOC_CheminBase() : QString();
            if (!plan.isEmpty())
                closeCompany();
            const auto back = qScopeGuard([&] {
                if (!plan.isEmpty() && !openCompany(plan))
                    bip_erreur();
            });
            return installPaquet(paquet);
        }();
        if (issue == InstallationPaquet::Refusee)
            return display(echec);
        modelesMarques().clear();
        installe_ = issue == InstallationPaquet::Faite;
        display(installe_ ? Etat::Installe : Etat::SansDocuments);
        WINSTD_OuvreEcranStandard(*this, Resultat);
    }

    QString etat_;
    bool installe_ = false;
};

} // namespace

void installNouveauPlan()
{
    OuvreEcran(Installation, std::make_shared<NouveauPlan>());
}

void registerPlanInstallation()
{
    registerCommand({.numero = commandePrincipale,
                     .prealables = {Prealable::FermerTout},
                     .run = installNouveauPlan,
                     .droit = droitInstallation});
    declareScreenSample(Installation, installNouveauPlan);
    declareScreenSample(Resultat, [] {
        const auto contexte = std::make_shared<ContexteStandard>();
        static QString etat;
        etat = programText(u"AB329C");
        contexte->bind("etat", etat);
        OuvreEcran(Resultat, contexte);
    });
}

} // namespace ravo
