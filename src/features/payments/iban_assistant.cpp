#include "features/payments/iban_assistant.h"

#include "core/datamodel/company/company.h"
#include "core/maintenance/conversion/iban_conversion.h"
#include "core/online/online_services.h"
#include "core/platform/paths.h"
#include "core/platform/staged_file.h"
#include "core/platform/switches.h"
#include "core/runtime/interaction.h"
#include "core/session/commands.h"
#include "toolkit/launcher/run_report.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/screens/step_assistant.h"
#include "toolkit/windows/open_screen.h"

#include <QFile>

namespace ravo {
namespace {

enum Ecran { Choix = 1371, Envoi, Reception };
enum Bouton { Suivant = 230, Envoyer, Precedent, Recevoir };
enum Message { DemandeEnvoyee = 5641, AucunCompte, ReponseIllisible, DemandeNonEcrite };
constexpr int commandeIban = 522;

class ConversionDesComptes : public ContexteStandard {
public:
    ConversionDesComptes()
    {
        bind("etape", etape_);
        bind("salaries", choix_.salaries);
        bind("etablissements", choix_.etablissements);
        bind("caisses", choix_.caisses);
        bind("saufAvecBic", choix_.saufAvecBic);
        enabledIf(choix_.saufAvecBic, [this] { return !choix_.aucun(); });
        onRequest(2, [this](ScreenCall& call) {
            switch (call.request) {
            case Suivant:
                etapes_.Suivant(etape_ + 1);
                return ScreenAnswer::Redisplay;
            case Precedent:
                etapes_.Precedent(Reception - Choix);
                return ScreenAnswer::Redisplay;
            case Envoyer:
                send();
                return ScreenAnswer::Stay;
            case Recevoir:
                receive();
                return ScreenAnswer::Stay;
            default:
                return ScreenAnswer::Close;
            }
        });
    }

private:
    static TKelmLiaisonRibToIBan liaison()
    {
        const F_PSC& societe = parametresSociete();
        return {societe.PS_Siret, societe.PS_Raison};
    }

    void send() const
    {
        TIbanisation demande;
        if (demande.CollecteRIB(choix_) == 0) {
            MAIN_AfficheMessage(Boite::Information, AucunCompte);
            return;
        }
        const QString fichier = productPath("Ibanisation.xml");
        if (!demande.EcritDemande(fichier)) {
            MAIN_AfficheMessage(Boite::Information, DemandeNonEcrite, fichier);
            return;
        }
        ReponseEnLigne reponse = liaison().Transmet(demande.DonneTexteDemande());
        if (reponse) {
            MAIN_AfficheMessage(Boite::Information, DemandeEnvoyee);
            return;
        }
        reponse.conserve = fichier;
        showReponse(reponse);
    }

    void receive()
    {
        const ReponseEnLigne reponse = liaison().LitReponse(TIbanisation::identifiant());
        if (!reponse) {
            showReponse(reponse);
            return;
        }
        if (ParametrePresent(u"/DECLARE", Qt::CaseInsensitive)) {
            StagedFile copy(productPath("Ibanisation_result.xml"), reponse.texte.toUtf8());
            copy.setPermissions(QFile::ReadOwner | QFile::WriteOwner);
            (void)copy.publish();
        }
        if (compteRendu_.open("RAPPIMPIBAN") != ResultatEdition::Faite)
            return;
        const auto lines = TIbanisation().TraiteReponse(reponse.texte);
        for (const QString& line : lines.value_or(QStringList()))
            compteRendu_.conclusion(line);
        compteRendu_.finish();
        if (!lines)
            MAIN_AfficheMessage(Boite::Information, ReponseIllisible);
    }

    int etape_ = 0; // 0 sends the request, 1 reads the answer
    ChoixDesComptes choix_;
    CompteRendu compteRendu_{*this};
    TAssistant etapes_{Choix, Envoi, Reception};
};

} // namespace

void registerIbanAssistant()
{
    registerCommand({.numero = commandeIban,
                     .prealables = {Prealable::Societe},
                     .run = [] { OuvreEcran(Choix, std::make_shared<ConversionDesComptes>()); },
                     .droit = commandeIban * 100});
    for (const int ecran : {Choix, Envoi, Reception})
        declareScreenSample(
            ecran, [ecran] { OuvreEcran(ecran, std::make_shared<ConversionDesComptes>()); });
}

} // namespace ravo
