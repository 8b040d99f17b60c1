#include "app/shell/home/greeting.h"

#include "app/shell/tools/help_window.h"
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/tables/lookups.h"
#include "core/runtime/interaction.h"
#include "core/runtime/program.h"
#include "core/runtime/standard_messages.h"
#include "core/session/commands.h"
#include "core/session/rights.h"
#include "core/session/users.h"
#include "features/company/establishments/establishments.h"
#include "features/company/parameters/parameter_screens.h"
#include "features/employees/list/employee_list.h"
#include "features/parameters/models/models.h"
#include "features/payslips/entry/assistant/assistant.h"
#include "toolkit/screens/assistants/assistant_screen.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/screens/standard/record_context.h"

namespace ravo {
namespace {

constexpr int commandeAssistant = 499;
constexpr int commandeValeurs = 129;
constexpr int commandeImportation = 196;
constexpr int groupeNomme = 201;
constexpr int droitModifierEtablissement = 11602;

// Its box tells whether the user will be greeted again.
class AssistantDAccueil : public EcranAssistant {
public:
    AssistantDAccueil(const QString& liens, std::unique_ptr<TLstReponse> reponses)
        : EcranAssistant(liens, 1, std::move(reponses)),
          dejaVu_(!assistantEnAttente(currentUserCode()))
    {
        bind("dejaVu", dejaVu_);
    }

private:
    QString NomReponseChamp(int groupe, int numero) const override
    {
        return (groupe == groupeNomme ? "M" : "") + QString::number(numero).rightJustified(3, u'0');
    }

    void Termine() override { keepChoice(); }
    void Abandonne() override { keepChoice(); }

    void keepChoice() const
    {
        if (!setWaitingAssistant(currentUserCode(), !dejaVu_))
            MAIN_AfficheMessage(Boite::Information, MessageStandard::EcritureRefusee);
    }

    bool dejaVu_;
};

void openEtablissementPrincipal()
{
    const auto etablissements = openFile<F_ETA>();
    if (ChercheEtablissement(etablissements, parametresSociete().ET_Etablissement))
        ETA_G_OuvreEtablissement(
            {.record = etablissements.recordNumber(),
             .consultation = !UFILED_FonctionAutorisee(droitModifierEtablissement)});
    else
        ETA_L_GereEtablissements();
}

class AssistantDemarrage : public AssistantDAccueil {
public:
    explicit AssistantDemarrage(const QString& dossier)
        : AssistantDAccueil(dossier + "ScriptDemarrage.txt", std::make_unique<TLstReponse>())
    {
        struct Bouton {
            int commande;
            int droit;
            std::function<void()> ouvre;
        };
        const Bouton boutons[] = {
            {101, 12000, PSC_G_AfficheParametresSociete},
            {102, 11600, openEtablissementPrincipal},
            {103, 37800, [] { ASSIST_LanceAssistant(); }},
            {105, 13000, BMOD_L_GereModeles},
            {104, 11700, [] { SAL_L_OuvreListe(GenreListe::Fiches); }},
            {106, 12900, [] { runCommand(commandeValeurs); }},
            {107, 19600, [] { runCommand(commandeImportation); }},
        };
        for (const Bouton& bouton : boutons)
            FIN_STD_DeclareCommande(bouton.commande, [bouton] {
                if (requireRight(bouton.droit))
                    bouton.ouvre();
                return ScreenAnswer::Stay;
            });
        constexpr int boutonReprise = 108;
        FIN_STD_DeclareCommande(boutonReprise, [] {
            showGuide("guide/reprise.md");
            return ScreenAnswer::Stay;
        });
        constexpr int boutonAssistantDePaie = 103;
        visibleIf(boutonAssistantDePaie, [] { return hasQuestions(NiveauReponses::Societe); });
    }
};

// Both subjects are presented unless the user leaves one out.
class TLstReponseUser : public TLstReponse {
    void ChargeReponses() override
    {
        FixeValeur("M001", 1);
        FixeValeur("M002", 1);
    }
};

void ASSISTDEMARRAGE_Lance()
{
    startAssistant("ASSISTDEM", [](const QString& dossier) {
        return std::make_shared<AssistantDemarrage>(dossier);
    });
}

void ASSISTUSER_Lance()
{
    startAssistant("ASSISTUSER", [](const QString& dossier) {
        return std::make_shared<AssistantDAccueil>(dossier + "ScriptUser.txt",
                                                   std::make_unique<TLstReponseUser>());
    });
}

void startThatOfInstallation()
{
    if (assistantDeLInstallation() == AssistantAccueil::Demarrage)
        ASSISTDEMARRAGE_Lance();
    else
        ASSISTUSER_Lance();
}

} // namespace

void accueilleUtilisateur(AssistantAccueil moment)
{
    if (assistantDeLInstallation() == moment && assistantEnAttente(currentUserCode()))
        startThatOfInstallation();
}

void registerGreeting()
{
    registerCommand({.numero = commandeAssistant, .run = startThatOfInstallation});
    declareScreenSample(EcranAssistantDemarrage, ASSISTDEMARRAGE_Lance);
    declareScreenSample(EcranAssistantUtilisateur, ASSISTUSER_Lance);
    declareNextPages({EcranAssistantUtilisateur, 7800});
}

} // namespace ravo
