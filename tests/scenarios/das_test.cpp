// The annual declaration of the sample company's year, from its panel.
#include "database/company/bases.h"
#include "datamodel/company/company.h"
#include "platform/paths.h"
#include "support/program/program_fixture.h"

#include <QFile>

namespace ravo::test {
namespace {

using ::testing::SizeIs;

class DasScreens : public ProgramTest {
protected:
    DasScreens() : ProgramTest(SampleCompany::Annual)
    {
        user.command("Déclaration annuelle (DAS)");
        EXPECT_EQ(user.screenNumber(), 467);
    }
};

TEST_F(DasScreens, PrepareCorrectAndWriteTheFile)
{
    user.click("Salariés");
    EXPECT_THAT(user.boxText(), Says("Préparez d'abord"));
    user.press(Qt::Key_Return);

    user.click("Tout préparer");
    user.click("OK");
    EXPECT_TRUE(user.waitFor([&] { return user.screenNumber() == 6605; }, 60000));
    EXPECT_THAT(user.boxText(), Says("Préparés : 21 déclarations de salariés"));
    user.click("Fermer");

    user.click("Salariés");
    ASSERT_THAT(user.rows(), SizeIs(21));
    user.selectRow("0002");
    user.command("Modifier");
    user.fill("Base brute", "58001");
    user.command("Enregistrer");
    user.press(Qt::Key_Escape);

    user.click("Fichier complet");
    user.fill("Nom du contact", "AUBRY");
    user.file = productPath("DAS.TXT");
    user.click("OK");
    EXPECT_THAT(user.boxText(), Says("21 salariés"));
    user.click("Fermer");
    QFile written(productPath("DAS.TXT"));
    ASSERT_TRUE(written.open(QIODevice::ReadOnly));
    const QByteArray file = written.readAll();
    EXPECT_TRUE(file.contains("0058001"));
    EXPECT_TRUE(file.contains("AUBRY"));
    EXPECT_EQ(parametresSociete().PS_Effectif3112, 19);
}

} // namespace
} // namespace ravo::test
