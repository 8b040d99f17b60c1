// A company goes to the database server, and one of the reduced edition becomes a full one, from
// the menus.
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_PAI.h"
#include "core/maintenance/conversion/company_files.h"
#include "support/program/program_fixture.h"

namespace ravo::test {
namespace {

class CompanyConversion : public OnTheEngine, public ProgramTest {};

TEST_F(CompanyConversion, TheOpenCompanyGoesToTheServerAndOpensThere)
{
    const SqlServer server;
    const QString path = GSOC_CheminBase();
    user.command("Passer une société sur le serveur");
    user.click("Suivant");
    user.click("Suivant");
    EXPECT_FALSE(user.enabled("Terminer"));
    user.click("Convertir");
    ASSERT_TRUE(user.waitFor([&] { return user.enabled("Terminer"); }, 120'000));
    EXPECT_EQ(user.text("Données transférées et comparées"), "1");
    EXPECT_THAT(user.rows(), ::testing::Contains(Says("TRAVAIL_DEMO.RVB")));
    EXPECT_FALSE(user.enabled("Annuler"));
    user.click("Terminer");
    EXPECT_EQ(GSOC_CheminBase(), path);
    EXPECT_TRUE(GSOC_ModeSQL());
    EXPECT_TRUE(QFile::exists(cheminTravail(path)));
}

TEST_F(CompanyConversion, ATrialOnTheServerLeavesTheCompanyWhereItIs)
{
    const SqlServer server;
    const QString path = GSOC_CheminBase();
    user.command("Passer une société sur le serveur");
    user.fill("Société à convertir", "");
    user.click("Laisser cette société où elle est, et en créer une autre sur le serveur");
    user.fill("Société à convertir", path);
    user.click("Suivant");
    user.fill("Fichier de la société", "Essai");
    user.click("Suivant");
    user.click("Convertir");
    ASSERT_TRUE(user.waitFor([&] { return user.enabled("Terminer"); }, 120'000));
    user.click("Terminer");
    EXPECT_EQ(GSOC_CheminBase(), path);
    EXPECT_FALSE(GSOC_ModeSQL());
    EXPECT_TRUE(QFile::exists(QFileInfo(path).path() + "/Essai.RVB"));
}

TEST_F(CompanyConversion, WithNoServerTheUserIsToldAndNothingHappens)
{
    user.command("Passer une société sur le serveur");
    user.click("Suivant");
    user.click("Suivant");
    EXPECT_THAT(user.boxText(), Says("pas de serveur"));
    user.press(Qt::Key_Escape);
    EXPECT_FALSE(user.enabled("Convertir"));
    user.click("Annuler");
    EXPECT_TRUE(GSOC_BasesOuvertes());
}

TEST_F(CompanyConversion, AReducedCompanyOpensAfterItsAssistant)
{
    const QString folder = QDir::currentPath() + "/paie.v2/", path = folder + "PETITE.RVB";
    QDir().mkpath(folder);
    const auto marked = [](const QString& company) {
        ScopedBases base;
        EXPECT_TRUE(openBases(&base, company));
        const auto parameters = openFile<F_PAI>(&base);
        SPREMIERE(parameters, 0);
        return parameters->PP_DossierLumane != 0;
    };
    user.run([&] {
        const QString current = GSOC_CheminBase();
        window().root.ROOTUNIT_FermeSociete();
        EXPECT_TRUE(QFile::copy(current, path));
        ScopedBases base;
        EXPECT_TRUE(openBases(&base, path));
        const auto parameters = openFile<F_PAI>(&base);
        SPREMIERE(parameters, 0);
        parameters->PP_DossierLumane = 1;
        EXPECT_TRUE(written(SMODIFIER(parameters)));
    });
    const auto open = [&] { user.run([&] { window().root.ROOTUNIT_OuvreSociete(path); }); };

    open();
    user.click("Suivant");
    user.click("Annuler");
    EXPECT_FALSE(GSOC_BasesOuvertes());
    EXPECT_TRUE(marked(path));

    open();
    user.click("Suivant");
    user.click("Précédent");
    user.click("Suivant");
    user.click("Convertir");
    EXPECT_EQ(GSOC_CheminBase(), path);
    EXPECT_FALSE(parametresPaie().PP_DossierLumane);
    EXPECT_TRUE(marked(folder + "PETITE_conversion.rvb"));
}

} // namespace
} // namespace ravo::test
