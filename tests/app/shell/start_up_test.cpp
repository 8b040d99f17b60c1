// Start-up, login, and the import of another installation's users.
#include "app/shell/features.h"
#include "app/shell/start/delivered_plans.h"
#include "app/shell/start/login_screen.h"
#include "app/shell/users/configuration_import.h"
#include "core/database/own-format/own_files.h"
#include "core/datamodel/company/company_opening.h"
#include "core/maintenance/company/company_creation.h"
#include "core/maintenance/company/company_lists.h"
#include "core/maintenance/installation/installation.h"
#include "core/platform/paths.h"
#include "core/platform/switches.h"
#include "core/runtime/exceptions.h"
#include "core/runtime/file_names.h"
#include "core/runtime/files.h"
#include "core/runtime/program.h"
#include "core/session/function_list.h"
#include "core/session/records/FETATS.h"
#include "core/session/rights_files.h"
#include "core/session/text_file.h"
#include "core/session/users.h"
#include "core/workstation/program_files.h"
#include "core/workstation/user_session.h"
#include "support/core/child_process.h"
#include "support/program/program_fixture.h"

#include <QDirIterator>
#include <QProcess>

namespace ravo::test {
namespace {

using ::testing::ElementsAre;

const QString adminPassword = "Sésame-42";
constexpr int loginRefused = 850;

void installIn(const QString& folder, const QString& password = adminPassword)
{
    install({folder, [&] { return password; }});
}

std::map<QString, QByteArray> filesUnder(const QString& folder)
{
    std::map<QString, QByteArray> files;
    for (QDirIterator file(folder, QDir::Files, QDirIterator::Subdirectories); file.hasNext();) {
        const QString path = file.next();
        files[path] = contentOf(path);
    }
    return files;
}

TEST(StartUp, AMissingFileIsNamedAndNothingIsDamaged)
{
    const QString product = QDir::current().filePath("product");
    installIn(product);
    for (const char* name : {"RVO.SYS", "RVO.MAS", "RVOW.MES", "RVOW.FCT", "RVO.FGA", "RVO.CRT",
                             "RVO.USR", "RVO0.PRT", "RVO1.PRT", "RVO.PWD", "UTILISAT.BBL"}) {
        SCOPED_TRACE(name);
        ASSERT_TRUE(QFile::rename(product + '/' + name, "aside"));
        const auto before = filesUnder(product);

        QProcess program;
        program.setWorkingDirectory(product);
        program.start(builtProgram("Ravo32"), {});
        ASSERT_TRUE(program.waitForFinished(20000));

        EXPECT_EQ(program.exitCode(), 1);
        EXPECT_THAT(QString(program.readAllStandardError()), Says(name));
        EXPECT_TRUE(filesUnder(product) == before);
        ASSERT_TRUE(QFile::rename("aside", product + '/' + name));
    }
}

TEST(StartUp, AFunctionListWithNoFunctionIsFatal)
{
    installIn(QDir::currentPath());
    ASSERT_TRUE(writeTextFile(nomListeFonctions(), {}));
    QProcess program;
    program.start(builtProgram("Ravo32"), {});
    ASSERT_TRUE(program.waitForFinished(20000));
    EXPECT_THAT(QString(program.readAllStandardError()), Says("RVOW.FCT"));
}

TEST(StartUp, MemoryIsCountedOnRequest)
{
    QProcess program;
    program.start(builtProgram("Ravo32"), {"/DEBUGW", "/QNMM"});
    ASSERT_TRUE(program.waitForFinished(60000));
    QStringList taken;
    int givenBack = 0;
    for (const QString& line : QString(contentOf("TRACE32")).split("\r\n")) {
        if (const qsizetype block = line.indexOf("A ALLOC;"); block > 0)
            taken << line.mid(block + 7);
        if (const qsizetype block = line.indexOf("A FREE ;"); block > 0) {
            ++givenBack;
            EXPECT_EQ(taken.removeAll(line.mid(block + 7)), 1) << line.toStdString();
        }
    }
    EXPECT_GT(givenBack, 10);
}

TEST(StartUp, TheSetupKeepsTheAdministratorsPasswordAndRefusesOneTooLong)
{
    const QString here = QDir::currentPath();
    EXPECT_THROW(installIn(here, QString(51, 'x')), Error);
    installIn(here);
    ASSERT_TRUE(QFile::remove("RVO.USR"));
    installIn(here, "Intrus");
    EXPECT_TRUE(findUser(codeAdministrateur));
    EXPECT_TRUE(userPasswordMatches(codeAdministrateur, adminPassword));
}

TEST(StartUp, ADeliveredPlanReplacesTheStandardOneOnlyIfItIsSound)
{
    installIn(QDir::currentPath());
    const QString plan = cheminPlanStandard();
    const QByteArray old = contentOf(plan);
    writeFile("SBASE/RIRUZUZ.SPP",
              QByteArray(old).replace(old.size() / 2, 9000, QByteArray(9000, 'x')));
    installDeliveredPlans();
    EXPECT_TRUE(contentOf(plan) == old);

    ASSERT_TRUE(QFile::remove("SBASE/RIRUZUZ.SPP"));
    ASSERT_TRUE(createCompany(productPath("SBASE/RIRUZUZ.SPP"), {.raison = "Plan livré"}));
    closeCompany();
    installDeliveredPlans();
    EXPECT_TRUE(contentOf(plan).contains("Plan livr"));
    EXPECT_TRUE(contentOf(VARINST_NomCopie(plan)) == old);
    EXPECT_FALSE(QFile::exists("SBASE/RIRUZUZ.SPP"));
}

class Login : public ::testing::Test {
protected:
    Login()
    {
        installIn(QDir::currentPath());
        files.emplace();
        registerFeatures();
        EXPECT_TRUE(OPUT_CreeUtilisateur("MDU", "Marie Dupont", "Tilleul7"));
        EXPECT_TRUE(UFILED_CreeDroitsDefaut("MDU"));
    }

    void identify()
    {
        user.run([this] { session = OPUT_IdentifieUtilisateur(); });
    }

    void enter(const QString& login, const QString& password,
               const QString& button = "Se connecter")
    {
        user.fill("Nom de connexion", login);
        user.fill("Mot de passe", password);
        user.click(button);
    }

    std::optional<ProgramFiles> files;
    std::unique_ptr<UserSession> session;
    Scenario user;
};

TEST_F(Login, NothingButTheRightPasswordLetsIn)
{
    for (const QStringList& extra : {QStringList{}, QStringList{"/GIVRE"}}) {
        for (const char* password : {"/P=Tilleul7x", "/P=Tilleul", "/P=tilleul7", "/P="}) {
            setArguments(QStringList{"Ravo32", "/U=Marie Dupont", password} + extra);
            EXPECT_FALSE(UserSession::openFromCommandLine()) << password;
        }
        identify();
        user.click("Se connecter");
        EXPECT_EQ(user.messages().back(), loginRefused);
        user.click("OK");
        for (const auto& [login, password] : {std::pair("MDU", "Tilleul"), {"XYZ", "Tilleul7"}}) {
            enter(login, password);
            EXPECT_EQ(user.messages().back(), loginRefused);
            user.click("OK");
        }
        user.click("Quitter");
        EXPECT_FALSE(session);
    }

    setArguments({"Ravo32", "/U=Marie Dupont", "/P=Tilleul7"});
    EXPECT_TRUE(UserSession::openFromCommandLine());
    identify();
    enter("", adminPassword);
    EXPECT_TRUE(session);

    EXPECT_EQ(findUser("MDU")->US_MotDePasse.text(), "");
    for (const auto& [path, content] : filesUnder("."))
        EXPECT_FALSE(content.toUpper().contains("TILLEUL")) << path.toStdString();
}

TEST_F(Login, DamageNeverRemovesAPassword)
{
    const File<F_USER> users = OPUT_OuvreFichierUtilisateurs();
    for (F_USER& record : records(users, 0)) {
        record.US_MotDePasseBrouille = 0;
        ASSERT_TRUE(written(SMODIFIER(users)));
    }
    ASSERT_TRUE(convertOlderPasswords());
    EXPECT_TRUE(userPasswordMatches("MDU", "Tilleul7"));

    const QByteArray whole = contentOf("RVO.PWD");
    for (const QByteArray& damaged : {whole.left(whole.indexOf("MDU:") + 4), whole + "MDU:\n"}) {
        writeFile("RVO.PWD", damaged);
        ASSERT_TRUE(setUserPassword("PRO", ""));
        EXPECT_FALSE(userPasswordMatches("MDU", ""));
        EXPECT_TRUE(userPasswordMatches("PRO", ""));
        EXPECT_TRUE(userPasswordMatches(codeAdministrateur, adminPassword));
    }
}

TEST_F(Login, AUserComesInOnceAndClearsTheEntryThatAKillLeft)
{
    ChildProcess other([](const auto& ready) {
        if (const auto held = UserSession::open(*findUser("MDU")))
            ready();
    });
    ASSERT_TRUE(other.isReady());

    identify();
    enter("MDU", "Tilleul7");
    EXPECT_THAT(user.boxText(), Says("déjà connecté"));
    user.click("OK");

    other.kill();
    user.click("Se connecter");
    EXPECT_THAT(user.boxText(), Says("brutalement"));
    user.click("Non");
    EXPECT_FALSE(session);
    user.click("Mes connexions");
    EXPECT_THAT(user.rows(), ElementsAre(Says("MDU|Marie Dupont|Programme arrêté")));
    user.click("Libérer");
    user.click("OK");
    user.click("Fermer");
    user.click("Se connecter");
    EXPECT_TRUE(session);
    EXPECT_EQ(currentUserCode(), "MDU");
}

TEST_F(Login, OneAnswerFreesTheConnectionOfAKilledProgram)
{
    ChildProcess other([](const auto& ready) {
        if (const auto held = UserSession::open(*findUser("MDU")))
            ready();
    });
    ASSERT_TRUE(other.isReady());
    other.kill();

    identify();
    enter("MDU", "Tilleul7");
    user.click("Oui");
    ASSERT_TRUE(session);
    session.reset();
    EXPECT_THAT(usersWithEntries(fichierTraitements()), ElementsAre());
}

TEST_F(Login, DeliveredReportsJoinTheListAndOnlyStandardOnesReplaceFiles)
{
    const auto add = [](const QString& list, const QStringList& names) {
        const File<FETATS> file;
        ASSERT_TRUE(QFile::exists(list) || opened(SCREERFICHIER(FETATS::table(), list, 10)));
        ASSERT_TRUE(opened(SOUVRIR(file, list)));
        for (const QString& name : names) {
            file->ET_Nom = name;
            file->ET_Titre = list;
            ASSERT_TRUE(written(SCREER(file)));
        }
    };
    add("RVO.FGA", {"MIEN", "LIVRE"});
    add("NEW.FGA", {"MIEN", "NEUF", "../RVO"});
    add("ETA30.FGA", {"LIVRE"});
    for (const char* path : {"GA/MIEN.TXT", "GA/LIVRE.TXT", "NEWGA/MIEN.TXT", "NEWGA/NEUF.HED",
                             "ETA30/LIVRE.TXT", "RVO.TXT"})
        writeFile(path, path);

    ASSERT_TRUE(UserSession::open(*findUser("MDU")));

    const File<FETATS> list;
    ASSERT_TRUE(opened(SOUVRIR(list, "RVO.FGA")));
    QStringList reports;
    for (const FETATS& report : records(list, 2))
        reports << report.ET_Nom.text() + ' ' + report.ET_Titre.text();
    EXPECT_THAT(reports, ElementsAre("LIVRE RVO.FGA", "MIEN RVO.FGA", "NEUF NEW.FGA"));
    EXPECT_EQ(contentOf("GA/MIEN.TXT"), "GA/MIEN.TXT");
    EXPECT_EQ(contentOf("GA/NEUF.HED"), "NEWGA/NEUF.HED");
    EXPECT_EQ(contentOf("GA/LIVRE.TXT"), "ETA30/LIVRE.TXT");
    EXPECT_TRUE(QFile::exists("RVO.TXT"));
    for (const char* gone : {"NEW.FGA", "NEWGA", "ETA30.FGA", "ETA30"})
        EXPECT_FALSE(QFile::exists(gone)) << gone;
}

TEST_F(Login, AnInterruptedProgramLeavesNobodyConnected)
{
    const auto connected = [] { return usersWithEntries(fichierTraitements()).contains("MDU"); };
    QProcess program;
    program.start(builtProgram("Ravo32"), {"/U=Marie Dupont", "/P=Tilleul7"});
    ASSERT_TRUE(user.waitFor(connected, 60000));

    program.terminate();

    ASSERT_TRUE(program.waitForFinished(60000));
    EXPECT_FALSE(connected());
}

TEST_F(Login, AConfigurationIsImportedWholeOrNotAtAll)
{
    const QString here = QDir::currentPath();
    installIn(here + "/other", "Ailleurs");
    ASSERT_TRUE(OPUT_CreeUtilisateur("PRO", "Paul Roy", "Chêne"));
    ASSERT_TRUE(UFILED_CreeDroitsDefaut("PRO"));
    setProductFolder(here);

    writeFile("broken/RVO.USR", "not a users file");
    EXPECT_THROW(importeConfiguration("broken"), Error);
    EXPECT_TRUE(userPasswordMatches("MDU", "Tilleul7"));

    importeConfiguration("other");
    EXPECT_FALSE(findUser("MDU"));
    EXPECT_TRUE(userPasswordMatches("PRO", "Chêne"));
    EXPECT_TRUE(userPasswordMatches(codeAdministrateur, "Ailleurs"));
    EXPECT_TRUE(readRights("PRO"));
}

TEST_F(Login, AnImportThatIsGivenUpLendsNobodyTheRightsOfANamesake)
{
    const QString here = QDir::currentPath();
    installIn(here + "/other");
    ASSERT_TRUE(OPUT_CreeUtilisateur("MDU", "Max Duval", "Chêne"));
    ASSERT_TRUE(UFILED_CreeDroitsDefaut("MDU"));
    writeFile(here + "/other/RVO.XGA", "a report");
    setProductFolder(here);
    const QByteArray theirs = contentOf("other/UTIL/MDU.CFD");
    ASSERT_TRUE(writeRights("MDU", *readRights(codeAdministrateur)));
    const QByteArray ours = contentOf("UTIL/MDU.CFD");
    ASSERT_NE(ours, theirs);

    for (const auto& [refused, name, rights] :
         {std::tuple("UTIL/MDU.CFD.NEW", "Marie Dupont", ours), {"RVO.XGA", "Max Duval", theirs}}) {
        ASSERT_TRUE(QDir().mkpath(refused));
        user.run([] { EXPECT_THROW(importeConfiguration("other"), Error); });
        user.click("Non"); // he does not try again
        EXPECT_EQ(findUser("MDU")->US_Nom.text(), name);
        EXPECT_EQ(contentOf("UTIL/MDU.CFD"), rights) << refused;
        QDir().rmdir(refused);
    }
}

} // namespace
} // namespace ravo::test
