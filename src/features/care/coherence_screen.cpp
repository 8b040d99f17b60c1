#include "core/maintenance/checks/coherence_check.h"
#include "core/runtime/interaction.h"
#include "core/runtime/texts.h"
#include "core/session/commands.h"
#include "features/care/checks.h"
#include "toolkit/launcher/progress.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/open_screen.h"

namespace ravo {
namespace {

constexpr int commandeCoherence = 376;
constexpr int ecranCoherence = 1480;
enum Bouton { ToutCocher = 200, ToutDecocher };
constexpr int boiteAvertissement = 121;
constexpr int messageIncoherences = 380;
constexpr int groupeProgression = 208;
constexpr int sujetDeLaProgression = 1;

class EcranControle : public ContexteStandard {
public:
    EcranControle()
    {
        etapes_.coche(true);
        bind("serie1", etapes_.serie1);
        bind("serie2", etapes_.serie2);
        bind(groupeProgression, sujetDeLaProgression, titre_); // where an employee's name would be
        FIN_STD_DeclareCommande(Commande::Valider, [this] { return check(); });
        FIN_STD_DeclareCommande(Commande::Fermer, [] { return ScreenAnswer::Close; });
        for (const int bouton : {ToutCocher, ToutDecocher}) {
            FIN_STD_DeclareCommande(bouton, [this, bouton] {
                etapes_.coche(bouton == ToutCocher);
                return ScreenAnswer::Redisplay;
            });
        }
    }

private:
    ScreenAnswer check()
    {
        if (etapes_.serie1.isEmpty() && etapes_.serie2.isEmpty()) {
            MAIN_AfficheBoite(Boite::Information, programText(u"COHVID"));
            return ScreenAnswer::Stay;
        }
        BilanCoherence bilan = BilanCoherence::SansErreur;
        progression_.pendant([&] {
            bilan = controlCoherence(etapes_, [this](const QString& titre, int faits, int total) {
                titre_ = titre;
                return progression_.avance(faits, total);
            });
        });
        if (bilan == BilanCoherence::AvecErreurs)
            MAIN_AfficheMessage(boiteAvertissement, messageIncoherences, FichierErreursCoherence());
        return ScreenAnswer::Close;
    }

    EtapesDeCoherence etapes_;
    QString titre_;
    Progression progression_{*this};
};

void COHERENT_OuvreControle()
{
    OuvreEcran(ecranCoherence, std::make_shared<EcranControle>(), {.workspace = true});
}

} // namespace

void registerCoherenceCheck()
{
    registerCommand({.numero = commandeCoherence,
                     .prealables = {Prealable::Societe},
                     .run = COHERENT_OuvreControle,
                     .droit = commandeCoherence * 100});
    declareScreenSample(ecranCoherence, COHERENT_OuvreControle);
}

} // namespace ravo
