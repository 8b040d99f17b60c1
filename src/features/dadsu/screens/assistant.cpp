// The guided assistant of the annual declaration: it leads through what the declaration reads, and
// leaves out what does not concern the company.
#include "core/maintenance/company/assistant_answers.h"
#include "core/session/commands.h"
#include "core/session/rights.h"
#include "features/company/parameters/parameter_screens.h"
#include "features/dadsu/screens/dadsu_screens.h"
#include "features/das/screens/das/das_screens.h"
#include "features/documents/employee_prints.h"
#include "toolkit/screens/assistants/assistant_screen.h"
#include "toolkit/screens/screen_audit.h"

namespace ravo {
namespace {

constexpr int premierePage = 2001;
constexpr int premierGroupe = 200;
constexpr int fonctionReponses = 2532;
constexpr int droitCumuls = 20500;

class AssistantDADSU : public EcranAssistant {
public:
    AssistantDADSU(const QString& dossier, const QStringList& oui)
        : EcranAssistant(dossier + "EcranAssist.txt", premierePage,
                         std::make_unique<TLstReponseAssistantPaie>(fonctionReponses))
    {
        for (const QString& answer : oui)
            moteur().reponses().FixeValeur(answer, 1);

        // The buttons that open what a main command opens.
        constexpr std::pair<int, int> commandes[] = {
            {100, 124}, {101, 126}, {103, 123}, {104, 125}, {117, 109}, // the tables of codes
            {102, 116},                                                 // establishments
            {105, 222},                                                 // natures of events
            {106, 122},                                                 // collective agreements
            {107, 117},                                                 // employees
            {108, 121},                                                 // the company's sheet
            {109, 115},                                                 // funds
            {112, 119},                                                 // items
            {118, 208},                                                 // fees
        };
        for (const auto& [bouton, commande] : commandes)
            declare(bouton, [commande = commande] { runCommand(commande); });
        // Its command would close every screen, and so this one.
        declare(113, [] {
            constexpr int droitSociete = 12000;
            if (requireRight(droitSociete))
                PSC_G_AfficheParametresSociete();
        });
        declare(110, [] {
            constexpr int droitFiches = 11700;
            if (requireRight(droitFiches))
                startFichesSalaries();
        });
        declare(111, [] {
            constexpr int droitPreparation = 44100;
            if (requireRight(droitPreparation))
                LancePreparationDADSU(FamilleDADSU::Annuelle);
        });
        for (const auto& [bouton, mode] : {std::pair(114, 1), std::pair(115, 2), std::pair(116, 4)})
            declare(bouton, [mode = mode] {
                if (requireRight(droitCumuls))
                    DASP_G_Lance(mode);
            });
    }

private:
    QString NomReponseChamp(int groupe, int numero) const override
    {
        return QChar('A' + groupe - premierGroupe) +
               QString::number(numero).rightJustified(3, u'0');
    }

    void declare(int bouton, std::function<void()> ouvre)
    {
        FIN_STD_DeclareCommande(bouton, [ouvre = std::move(ouvre)] {
            ouvre();
            return ScreenAnswer::Stay;
        });
    }
};

void start(const QStringList& oui)
{
    startAssistant("ASSISTDA", [&](const QString& dossier) {
        return std::make_shared<AssistantDADSU>(dossier, oui);
    });
}

} // namespace

// What is to be checked is asked again each time.
void ASSISTDADSU_Assistant()
{
    start({"A013", "A014"});
}

void declareAssistantSample()
{
    constexpr int ecran = 2020;
    declareScreenSample(ecran, [] { start({"A001", "A002", "A013", "A014"}); }); // every page
    declareNextPages({ecran, 2021, 2022, 2023, 2024, 2025, 2026, 2027});
}

} // namespace ravo
