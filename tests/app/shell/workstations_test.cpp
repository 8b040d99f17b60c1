// The program from one start to the next, beside another workstation, and its main commands.
#include "app/shell/commands/main_menu.h"
#include "app/shell/features.h"
#include "app/shell/home/greeting.h"
#include "app/shell/root/root_screens.h"
#include "app/shell/start/login_screen.h"
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/forms/user_settings.h"
#include "core/platform/paths.h"
#include "core/runtime/program.h"
#include "core/session/commands.h"
#include "core/session/records/F_INSTANCE.h"
#include "core/session/rights_files.h"
#include "core/session/users.h"
#include "core/workstation/program_files.h"
#include "core/workstation/user_session.h"
#include "list_of_names.h"
#include "support/core/child_process.h"
#include "support/program/program_fixture.h"
#include "toolkit/screens/bars/navigation_bar.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/windows/open_screen.h"

#include <QAction>
#include <QListWidget>
#include <QProcess>

namespace ravo::test {
namespace {

using ::testing::ElementsAre;

// Starts the program in the current product folder, logs in, plays the story and quits.
void runProgram(const QString& password, const std::function<void(Scenario&)>& story)
{
    const ProgramFiles files;
    registerFeatures();
    std::unique_ptr<UserSession> session;
    {
        Scenario user;
        user.run([&] { session = OPUT_IdentifieUtilisateur(); });
        user.fill("Mot de passe", password);
        user.click("Se connecter");
    }
    ASSERT_TRUE(session);
    Scenario user(makeProgramWindow);
    story(user);
    user.command("Quitter");
    user.click("Quitter");
}

TEST(Restart, ACompanyCreatedAfterTheSetupIsReopenedFromTheRecentMenu)
{
    const QString password = "Tilleul7";
    QProcess setup;
    setup.start(builtProgram("ravo-setup"), {"product"});
    setup.write(password.toUtf8() + '\n');
    ASSERT_TRUE(setup.waitForFinished(120'000));
    ASSERT_EQ(setup.exitCode(), 0);
    setProductFolder(QDir::current().filePath("product"));

    // In a process of its own, so that only the files can remember it.
    ChildProcess firstRun([&](const auto& ready) {
        EXPECT_NO_THROW(runProgram(password, [](Scenario& user) {
            user.command("Nouvelle société");
            user.fill("Raison sociale", "Martin");
            user.click("Suivant");
            user.click("Créer");
            for (int i = 0; i < 10 && user.screenNumber() != 0; ++i)
                user.press(Qt::Key_Escape);
        }));
        if (!HasFailure())
            ready();
    });
    ASSERT_TRUE(firstRun.isReady());
    firstRun.kill();

    runProgram(password, [](Scenario& user) {
        EXPECT_FALSE(GSOC_BasesOuvertes());
        QAction* row =
            static_cast<MainWindow&>(user.frame()).menu().action(CommandeRacine::PremiereRecente);
        ASSERT_TRUE(row);
        EXPECT_THAT(row->text(), Says("MARTIN.RVB"));
        user.run([&] { row->trigger(); });
        ASSERT_TRUE(user.waitFor([] { return GSOC_BasesOuvertes(); }));
        EXPECT_EQ(user.screenNumber(), EcranAssistantDemarrage);
        user.press(Qt::Key_Escape);
        EXPECT_EQ(user.screenNumber(), 0);
        EXPECT_EQ(parametresSociete().PS_Raison.text(), "Martin");
        EXPECT_GT(SFINFO(openFile<F_RUB>(), true).used, 0);
    });
}

class MainCommands : public ProgramTest {
protected:
    enum Numero { Departements = 111, Etablissements = 116, Calcul = 140, OuvrirMois = 141 };

    MainCommands()
    {
        EXPECT_TRUE(OPUT_CreeUtilisateur("MDU", "Marie Dupont", "") &&
                    UFILED_CreeDroitsDefaut("MDU"));
    }

    void run(int commande)
    {
        user.run([=] { runCommand(commande); });
    }

    bool offered(int commande)
    {
        const QAction* row = window().menu().action(commande);
        return row && row->isVisible() && row->isEnabled();
    }

    static int reservations(int commande)
    {
        int count = 0;
        for (const F_INSTANCE& entry : records(fichierTraitementsSociete().as<F_INSTANCE>(), 1))
            count += entry.IN_Numero == commande;
        return count;
    }
};

TEST_F(MainCommands, AWindowKeepsItsReservationAndOutlivesTheOneThatWasActive)
{
    run(Etablissements);
    const QPointer first = &user.screen();
    run(Departements);
    const QPointer second = &user.screen();
    ASSERT_NE(first, second);
    EXPECT_EQ(reservations(Etablissements), 1);
    EXPECT_EQ(reservations(Departements), 1);

    run(Etablissements);
    EXPECT_EQ(&user.screen(), first);
    EXPECT_EQ(reservations(Etablissements), 1);

    user.command("Fermer");
    EXPECT_TRUE(user.waitFor([] { return reservations(Etablissements) == 0; }));
    EXPECT_EQ(&user.screen(), second);
    EXPECT_EQ(reservations(Departements), 1);
}

TEST_F(MainCommands, MenusFollowTheCompanyAndItsPeriod)
{
    const auto state = [&] {
        return std::array{offered(Etablissements), offered(Calcul), offered(OuvrirMois)};
    };
    EXPECT_THAT(state(), ElementsAre(true, true, false));

    SocieteCourante->DonnePAI()->PP_Mois_Ouvert = false;
    ASSERT_TRUE(SocieteCourante->DonnePAI().Sauve());
    window().refresh();
    EXPECT_THAT(state(), ElementsAre(true, false, true));
    run(Calcul);
    EXPECT_EQ(user.messages().back(), 50);
    user.click("OK");

    user.command("Fermer la société");
    EXPECT_THAT(state(), ElementsAre(false, false, false));
}

TEST_F(MainCommands, AShortcutThatAUserWritesHimselfGivesHimNoRight)
{
    // Still enabled, as on a bar that was filled before the command was taken away.
    writeNavigationGroups(configurationFile(), {{"Moi", false, {{"Utilisateurs", "", 4700, ""}}}});
    window().navigation().Charge();
    setCurrentUserCode("MDU");
    ASSERT_TRUE(UFILED_ChargeDroitsUtilisateur("MDU"));

    QListWidget* shortcuts = window().navigation().widget()->findChild<QListWidget*>();
    ASSERT_TRUE(user.waitFor([&] { return shortcuts->isVisible(); }));
    user.click(*shortcuts->viewport(), shortcuts->visualItemRect(shortcuts->item(0)).center());
    ASSERT_TRUE(user.waitFor([&] { return !user.messages().empty(); }));
    EXPECT_EQ(user.messages().back(), 50);
    user.click("OK");
    EXPECT_EQ(user.screenNumber(), 0);

    window().refresh();
    EXPECT_FALSE(shortcuts->item(0)->flags() & Qt::ItemIsEnabled);
    setCurrentUserCode(codeAdministrateur);
}

TEST_F(MainCommands, ACompanyWideOneWaitsForAnotherWorkstationAndNamesItsUser)
{
    QProcess other;
    other.start(builtProgram("Ravo32"), {sampleCompanyPath(), "/U=Marie Dupont"});
    ASSERT_TRUE(user.waitFor([] { return PRCI_AutresUtilisateurs().contains("MDU"); }, 60'000));

    run(CommandeRacine::MotDePasse);
    ASSERT_EQ(user.screenNumber(), EcranAttente);
    EXPECT_EQ(user.text("Nom"), "Marie Dupont");
    // Until then it is starting.
    EXPECT_TRUE(user.waitFor([&] { return user.text("Activité").contains("fermer la société"); }));

    other.kill();
    other.waitForFinished();
    ASSERT_TRUE(PRCI_RetireUtilisateur("MDU"));
    ASSERT_TRUE(user.waitFor([&] { return user.screenNumber() != EcranAttente; }));
    EXPECT_TRUE(user.shows("Nouveau mot de passe"));
}

TEST_F(MainCommands, AListShowsWhatAnotherWorkstationChanged)
{
    openListOfNames(user);

    const ChildProcess other([](const auto& ready) {
        takeOwnSession();
        ScopedBases own;
        ASSERT_TRUE(openBases(&own, sampleCompanyPath()));
        const File<F_SAL> salarie = openFile<F_SAL>(&own);
        SPREMIERE(salarie, 1);
        salarie->SA_Nom = "AILLEURS";
        ASSERT_TRUE(written(SMODIFIER(salarie)));
        ready();
    });
    ASSERT_TRUE(other.isReady());
    EXPECT_TRUE(user.waitFor([&] { return user.rows().contains("AILLEURS"); }));
}

} // namespace
} // namespace ravo::test
