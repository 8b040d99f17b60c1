// An SQL installation, from its setting up to the workstations that share a company.
#include "app/shell/root/root_screens.h"
#include "app/shell/start/sql_password_screen.h"
#include "core/database/company/bases.h"
#include "core/database/sql/scripts.h"
#include "core/database/sql/server/installation.h"
#include "core/database/sql/sql_verbs.h"
#include "core/database/transaction.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/forms/user_settings.h"
#include "core/maintenance/installation/installation.h"
#include "core/platform/switches.h"
#include "core/runtime/exceptions.h"
#include "core/runtime/program.h"
#include "core/session/commands.h"
#include "core/session/company_paths.h"
#include "core/session/company_processings.h"
#include "core/session/processings.h"
#include "core/session/rights_files.h"
#include "core/session/users.h"
#include "list_of_names.h"
#include "support/core/sandbox.h"
#include "support/database/sql_server.h"
#include "support/database/test_dictionary.h"
#include "support/program/program_fixture.h"
#include "support/ui/scenario.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/windows/open_screen.h"

#include <QDir>
#include <QProcess>

namespace ravo::test {
namespace {

TEST(SqlInstallation, AsksForTheAdministratorsPasswordWhenTheAccountIsRefused)
{
    SqlServer server;
    ADO_LibereBase();
    Installation installation{QDir::currentPath(), [] { return QString("secret"); }};
    installation.server = server.connectionItems("absente");
    EXPECT_THROW(install(installation), Error);
    installation.server = server.connectionItems();
    install(installation);
    initialiseSqlInstallation();
    const TestCompany company;
    ASSERT_TRUE(GSOC_ModeSQL());

    const QString password = "Un mot de passe de plus de vingt lettres";
    server.runSql("DEMO", "CREATE ROLE \"LITRXSBVG\" SUPERUSER LOGIN PASSWORD '" + password + "'");
    server.runSql("DEMO", "CREATE ROLE stagiaire LOGIN PASSWORD 'sans droit'");
    ASSERT_TRUE(server.connectionItems("DEMO")
                    .GSOC_ChaineAvecMotDePasse("stagiaire", "sans droit")
                    .GSOC_CreeFichierConnexion(TestCompany::path));

    Scenario user;
    const auto open = [] {
        GSOC_FermeBases();
        GSOC_FixeNomsBases(nullptr, TestCompany::path);
        GSOC_OuvreBases(nullptr, allFileTypes, true);
    };
    user.run(open);
    ASSERT_EQ(user.screenNumber(), 20010);
    user.click("Annuler");
    EXPECT_THAT(user.boxText(), Says("a échoué"));
    user.press(Qt::Key_Return);
    EXPECT_FALSE(GSOC_BasesOuvertes());

    user.run(open);
    user.fill("Mot de passe", "faux");
    user.click("Se connecter");
    EXPECT_EQ(user.messages().back(), 7);
    user.press(Qt::Key_Return);
    user.fill("Mot de passe", password);
    user.click("Se connecter");
    EXPECT_TRUE(GSOC_ModeSQL());
}

TEST(SqlInstallation, RenewsItsRequestsButKeepsThoseThatWereChanged)
{
    QStringList notices;
    const Installation installation{.folder = QDir::currentPath(),
                                    .administratorPassword = [] { return QString(); },
                                    .notice = [&](const QString& text) { notices << text; }};
    const auto shipped = [](const QString& name) { return contentOf(scriptFolder() + '/' + name); };
    install(installation);
    EXPECT_EQ(contentOf("REQUETES/SQL980.TXT"), shipped("SQL980.TXT"));

    writeFile("REQUETES/SQL980.TXT", "ours");
    for (const char* path : {"REQUETES/SQL981.TXT", "REQUETES/ORIGINE/SQL981.TXT"})
        writeFile(path, "of an older version");
    QFile::remove("REQUETES/SQL982.TXT");
    for (int renewal = 1; renewal <= 2; ++renewal) {
        install(installation);
        EXPECT_EQ(contentOf("REQUETES/SQL980.TXT"), "ours");
        EXPECT_EQ(contentOf("REQUETES/ORIGINE/SQL980.TXT"), shipped("SQL980.TXT"));
        EXPECT_EQ(contentOf("REQUETES/SQL981.TXT"), shipped("SQL981.TXT"));
        EXPECT_EQ(contentOf("REQUETES/SQL982.TXT"), shipped("SQL982.TXT"));
        EXPECT_THAT(std::exchange(notices, {}), ::testing::ElementsAre(Says("SQL980.TXT")));
    }
}

class SharedCompany : public SqlServer, public ProgramTest {
protected:
    void renameBehindAList();

    int storedReservations() const
    {
        return runSql("DEMO", "SELECT COUNT(*) FROM T_RESERVATIONS").toInt();
    }
};

TEST_F(SharedCompany, AWorkstationIsWaitedForFromAnyFolderUntilItDies)
{
    installServer();
    ASSERT_TRUE(OPUT_CreeUtilisateur("MDU", "Marie", "") && UFILED_CreeDroitsDefaut("MDU"));
    ASSERT_TRUE(QDir().mkdir("ailleurs") && QFile::copy(sampleCompanyPath(), "ailleurs/DEMO.RVB"));
    const QString hers = QDir().absoluteFilePath("ailleurs/DEMO.RVB");
    writeCompanyPaths("BASEOPEN", {hers}); // she knows that it is the same company
    ASSERT_TRUE(QFile::rename("UTIL/BASEOPEN." + userFileTag(), "UTIL/BASEOPEN.MDU"));
    QProcess other;
    other.start(builtProgram("Ravo32"), {hers, "/U=Marie"});
    ASSERT_TRUE(user.waitFor([] { return PRCI_AutresUtilisateurs().contains("MDU"); }, 60'000));

    user.run([] { runCommand(CommandeRacine::MotDePasse); });
    ASSERT_EQ(user.screenNumber(), EcranAttente);
    EXPECT_EQ(user.text("Nom"), "Marie");
    EXPECT_FALSE(user.shows("Libérer"));

    other.kill();
    other.waitForFinished();
    ASSERT_TRUE(user.waitFor([&] { return user.screenNumber() != EcranAttente; }));
    EXPECT_TRUE(user.shows("Nouveau mot de passe"));
    user.press(Qt::Key_Escape);
    user.command("Fermer la société");
    EXPECT_EQ(storedReservations(), 0);
}

TEST_F(SharedCompany, AReservationIsNoPartOfATransactionAndNeedsItsRequest)
{
    const int before = storedReservations();
    Transaction transaction;
    const File<F_SAL> salarie = openFile<F_SAL>();
    SPREMIERE(salarie, 1);
    salarie->SA_Nom = "PROVISOIRE";
    ASSERT_TRUE(written(SMODIFIER(salarie)));
    const Reservation reservation = PRCI_DebutTraitement({.numero = 140});
    transaction.rollback();
    EXPECT_EQ(storedReservations(), before + 1);

    writeFile("REQUETES/SQL9999.TXT", "SELECT * FROM T_ABSENTE");
    user.run([] { EXPECT_FALSE(PRG_X_OuvreFichierReseau(sampleCompanyPath())); });
    EXPECT_THAT(user.takeErrors(), ::testing::ElementsAre(Says("2712")));
}

void SharedCompany::renameBehindAList()
{
    openListOfNames(user);

    const File<F_SAL> salarie = openFile<F_SAL>();
    SFIXESUIVI(salarie, FollowUp::Everything, F_SAL::table().fileNumber);
    SPREMIERE(salarie, 1);
    salarie->SA_Nom = "ICI";
    ASSERT_TRUE(written(SMODIFIER(salarie)));
}

TEST_F(SharedCompany, AListShowsWhatAnotherScreenOfThisWorkstationWrote)
{
    renameBehindAList();
    EXPECT_TRUE(user.waitFor([&] { return user.rows().contains("ICI"); }));
}

struct NoSynchro {
    NoSynchro() { setArguments({"/NOSYNCHRO"}); }
};
class UnsynchronisedCompany : NoSynchro, public SharedCompany {};

TEST_F(UnsynchronisedCompany, LeavesItsListsAsTheyAre)
{
    renameBehindAList();
    EXPECT_FALSE(user.waitFor([&] { return user.rows().contains("ICI"); }, 500));
}

} // namespace
} // namespace ravo::test
