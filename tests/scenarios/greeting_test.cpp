// What a new user meets first.
#include "app/shell/home/alert_icon.h"
#include "app/shell/home/greeting.h"
#include "core/database/company/bases.h"
#include "core/forms/user_settings.h"
#include "core/payroll/alerts/alerts.h"
#include "core/platform/switches.h"
#include "core/runtime/calendar.h"
#include "core/session/commands.h"
#include "core/session/users.h"
#include "support/program/program_fixture.h"
#include "toolkit/screens/bars/status_bar.h"

namespace ravo::test {
namespace {

constexpr int commandeAssistant = 499;
constexpr int ecranMesAlertes = 5810;
const QString sansSuite = "Ne plus afficher à l'ouverture d'une société";

class Greeting : public ProgramTest {
protected:
    Greeting() { EXPECT_TRUE(setWaitingAssistant(codeAdministrateur, true)); }

    void openCompany()
    {
        user.run([this] { window().root.ROOTUNIT_OuvreSociete(sampleCompanyPath()); });
    }
};

TEST_F(Greeting, LeadsToTheFirstScreensUntilTheUserHasSeenEnough)
{
    openCompany();
    for (const auto& [button, title] : {std::pair("Société", "Paramètres de la société"),
                                        {"Établissement principal", "Établissement"},
                                        {"Assistant de paie", "Questions"},
                                        {"Valeurs des constantes", "Valeurs des constantes"},
                                        {"Salariés", "Salariés"}}) {
        ASSERT_EQ(user.screenNumber(), EcranAssistantDemarrage) << button;
        user.click(button);
        EXPECT_NE(user.screenNumber(), EcranAssistantDemarrage) << button;
        EXPECT_THAT(user.screen().windowTitle(), Says(title));
        user.press(Qt::Key_Escape);
    }
    user.press(Qt::Key_Escape);
    openCompany();
    ASSERT_EQ(user.screenNumber(), EcranAssistantDemarrage);
    user.click(sansSuite);
    user.click("Terminer");
    openCompany();
    EXPECT_EQ(user.screenNumber(), 0);

    user.run([] { runCommand(commandeAssistant); });
    user.click("Reprendre une paie");
    user.click("Importer des données");
    EXPECT_THAT(user.screen().windowTitle(), Says("Importer"));
    user.press(Qt::Key_Escape);
    user.run([] { runCommand(commandeAssistant); }); // an import closes every window
    ASSERT_EQ(user.screenNumber(), EcranAssistantDemarrage);
    EXPECT_EQ(user.text(sansSuite), "1");
    user.click(sansSuite);
    user.press(Qt::Key_Escape);
    EXPECT_TRUE(assistantEnAttente(codeAdministrateur));
}

TEST_F(Greeting, PresentsOnlyTheChosenSubjectsWhereTheInstallationGreetsAtTheStart)
{
    ASSERT_TRUE(setAssistantDeLInstallation(AssistantAccueil::Utilisateur));
    openCompany();
    EXPECT_EQ(user.screenNumber(), 0);
    const auto start = [this] {
        user.run([] { accueilleUtilisateur(AssistantAccueil::Utilisateur); });
    };
    start();
    ASSERT_EQ(user.screenNumber(), EcranAssistantUtilisateur);
    user.click("Créer ou ouvrir une société");
    user.click("Suivant");
    EXPECT_FALSE(user.shows("La paie d'un mois"));
    user.click("Suivant");
    EXPECT_FALSE(user.shows("Suivant"));
    user.click("Précédent");
    user.click("Précédent");
    EXPECT_EQ(user.text("Créer ou ouvrir une société"), "0");
    user.click("Ne plus afficher au démarrage");
    user.press(Qt::Key_Escape);
    if (user.screenNumber() != 0)
        user.click("Ne pas enregistrer");
    start();
    EXPECT_EQ(user.screenNumber(), 0);
}

TEST_F(Greeting, AnIconTellsOfNewAlertsToWhomWantsItUntilItIsClicked)
{
    ASSERT_TRUE(setWaitingAssistant(codeAdministrateur, false));
    const auto definition = openFile<F_ALRT>();
    definition->AL_Etat = DefinitionAlerte;
    definition->AL_Commentaire = "Renouveler le bail";
    definition->AL_UserDestinataire = ToutUtilisateur;
    definition->AL_NbreJoursAff = 30;
    definition->AL_DateDebut = DonneDateDuJour();
    ASSERT_TRUE(written(SCREER(definition)) && generateAlertes());
    const auto icon = [this] { return window().status().findChild<QWidget*>("alertes"); };

    openCompany();
    EXPECT_FALSE(icon());
    interfaceSettings().ZoneNotificationActive = 1;
    openCompany();
    ASSERT_TRUE(icon());
    user.click(*icon());
    EXPECT_EQ(user.screenNumber(), ecranMesAlertes);
    EXPECT_THAT(user.rows().join('\n'), Says("Renouveler le bail"));
    EXPECT_FALSE(icon());
    user.press(Qt::Key_Escape);

    openCompany();
    EXPECT_FALSE(icon()) << "he has seen it";
    interfaceSettings().ZoneNotificationActive = 0;
}

struct OpensOnTheMonth {
    OpensOnTheMonth() { setArguments({"/OUVRE=131"}); }
    ~OpensOnTheMonth() { setArguments({}); }
};

class SampleStart : OpensOnTheMonth, public ProgramTest {};

TEST_F(SampleStart, ShowsThePayslipsOfTheMonth)
{
    EXPECT_THAT(user.rows(), testing::Contains(Says("FONTAINE")));
}

} // namespace
} // namespace ravo::test
