// Start-up, login, users and their rights.
#include "maintenance/installation/installation.h"
#include "platform/paths.h"
#include "platform/switches.h"
#include "runtime/exceptions.h"
#include "runtime/program.h"
#include "session/commands.h"
#include "session/function_source.h"
#include "session/rights_files.h"
#include "session/users.h"
#include "shell/commands/command_checks.h"
#include "shell/features.h"
#include "shell/start/login_screen.h"
#include "shell/start/program_files.h"
#include "shell/start/user_session.h"
#include "shell/users/configuration_import.h"
#include "shell/users/rights_screen.h"
#include "shell/users/user_screen.h"
#include "shell/users/users_list.h"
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
    user.click("Mes connexions");
    EXPECT_THAT(user.rows(), ElementsAre("MDU|Marie Dupont"));
    user.click("Libérer");
    user.click("OK");
    user.click("Fermer");
    user.click("Se connecter");
    EXPECT_TRUE(session);
    EXPECT_EQ(currentUserCode(), "MDU");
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

class Users : public ProgramTest {
protected:
    void create(const QString& code, const QString& name, const QString& password)
    {
        user.command("Créer");
        user.fill("Code", code);
        user.fill("Nom", name);
        user.fill("Nouveau mot de passe", password);
        user.fill("Confirmation", password);
        user.click("Enregistrer");
    }

    // The administrator's session stays open around it.
    void actAs(const QString& code)
    {
        setCurrentUserCode(code);
        ASSERT_TRUE(UFILED_ChargeDroitsUtilisateur(code));
        window().refresh();
    }
};

TEST_F(Users, AUserWithAllRightsButOneIsRefusedThatOneAndTheUsersList)
{
    user.command("Liste des utilisateurs");
    create("MDU", "Marie Dupont", "Tilleul7");
    if (user.screenNumber() == EcranFicheUtilisateur)
        user.click("Fermer");
    user.selectRow("Marie Dupont");
    user.command("Droits");
    for (const char* heading : {"Fichier", "Paramètres", "Salariés", "Paie du mois"}) {
        user.selectRow(heading);
        user.click("Autoriser");
    }
    user.selectRow("Utilisateurs");
    user.click("Interdire");
    user.click("Enregistrer");
    user.command("Fermer");
    ASSERT_TRUE(userPasswordMatches("MDU", "Tilleul7"));

    actAs("MDU");
    EXPECT_TRUE(UFILED_FonctionAutorisee(11900));
    for (const int commande : {51, 47}) {
        user.run([=] { runCommand(commande); });
        EXPECT_EQ(user.messages().back(), 50);
        user.click("OK");
        EXPECT_EQ(user.screenNumber(), 0);
    }

    actAs(codeAdministrateur);
    user.command("Liste des utilisateurs");
    user.selectRow("Marie Dupont");
    user.command("Supprimer");
    user.click("Supprimer");
    EXPECT_FALSE(findUser("MDU"));
    EXPECT_FALSE(readRights("MDU"));
    EXPECT_FALSE(userHasEntry("MDU"));
}

TEST_F(Users, ACodeThatCouldNameAnotherFolderIsRefused)
{
    user.command("Liste des utilisateurs");
    user.command("Créer");
    user.fill("Code", "../");
    EXPECT_THAT(user.boxText(), Says("lettres ou chiffres"));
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

TEST(FunctionSource, AMistakeIsRefusedWithItsLine)
{
    for (const char* source :
         {"100 Un\n100 Deux\n", "100 Un\nDeux\n", "100 Un\n        200 Deux\n"}) {
        writeFile("functions.txt", source);
        EXPECT_THAT([] { readFunctionSource("functions.txt"); },
                    ::testing::ThrowsMessage<SourceError>(::testing::HasSubstr("functions.txt:2")))
            << source;
    }
}

} // namespace
} // namespace ravo::test
