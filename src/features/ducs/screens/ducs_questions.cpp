// The guided assistant of the declarations: it leads to the screens where something is missing.
#include "core/maintenance/company/assistant_answers.h"
#include "core/session/rights.h"
#include "features/company/establishments/establishments.h"
#include "features/company/parameters/parameter_screens.h"
#include "features/ducs/screens/ducs_screens.h"
#include "features/funds/funds.h"
#include "toolkit/screens/assistants/assistant_screen.h"
#include "toolkit/screens/screen_audit.h"

namespace ravo {

namespace {

constexpr int premierePage = 4001;
constexpr int groupeNomme = 200;
constexpr int fonctionReponses = 2534;
constexpr int droitSociete = 12000;
enum CommandeDucs { Etablissements = 102, Societe = 113, Caisses = 118, Calcul = 119 };

class AssistantDUCS : public EcranAssistant {
public:
    AssistantDUCS(const QString& dossier, const QStringList& oui)
        : EcranAssistant(dossier + "ScriptDUCS.txt", premierePage,
                         std::make_unique<TLstReponseAssistantPaie>(fonctionReponses))
    {
        for (const QString& answer : oui)
            moteur().reponses().FixeValeur(answer, 1);
        // The lists check their rights themselves.
        const std::pair<int, std::function<void()>> screens[] = {
            {Etablissements, ETA_L_GereEtablissements},
            {Caisses, KES_L_GereCaisses},
            {Calcul, DUCS_E_OuvreCalcul},
            {Societe,
             [] {
                 if (requireRight(droitSociete))
                     PSC_G_AfficheParametresSociete();
             }},
        };
        for (const auto& [commande, open] : screens)
            FIN_STD_DeclareCommande(commande, [open = open] {
                open();
                return ScreenAnswer::Stay;
            });
    }

private:
    QString NomReponseChamp(int groupe, int numero) const override
    {
        return (groupe == groupeNomme ? "N" : "") + QString::number(numero).rightJustified(3, u'0');
    }
};

void start(const QStringList& oui)
{
    startAssistant("ASSISTDUCS", [&](const QString& dossier) {
        return std::make_shared<AssistantDUCS>(dossier, oui);
    });
}

} // namespace

void ASSISTDUCS_Lance()
{
    start({});
}

void declareDucsQuestionSamples()
{
    declareScreenSample(EcranDUCS::Assistant, [] { start({"N003"}); }); // every page
    declareNextPages({EcranDUCS::Assistant, 2501, 2502, 2503, 2504});
}

} // namespace ravo
