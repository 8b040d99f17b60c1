// An SQL installation, from its setting up to the password prompt.
#include "database/company/bases.h"
#include "database/sql/server/installation.h"
#include "maintenance/installation/installation.h"
#include "runtime/exceptions.h"
#include "shell/start/sql_password_screen.h"
#include "support/database/sql_server.h"
#include "support/database/test_dictionary.h"
#include "support/ui/scenario.h"

#include <QDir>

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

} // namespace
} // namespace ravo::test
