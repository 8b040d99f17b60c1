// The annual declaration of the sample company's year, from its panel.
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_CRC.h"
#include "core/datamodel/records/F_DAS.h"
#include "core/datamodel/tables/fee_amounts.h"
#include "core/platform/paths.h"
#include "features/das/rules/crc_preparation.h"
#include "support/print/printed_pdf.h"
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

    PrintedPdf pdf;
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

    for (const auto& [report, content] :
         {std::pair("Les totaux", "Base brute"), std::pair("Les salariés déclarés", "BENALI"),
          std::pair("Les établissements déclarés", "Effectif")}) {
        user.click(report);
        user.click("Imprimer");
        EXPECT_THAT(pdf.text(), Says(content));
        user.press(Qt::Key_Escape);
    }

    user.click("Fichier complet");
    user.fill("Nom du contact", "AUBRY");
    user.file = productPath("DAS.TXT");
    user.click("OK");
    EXPECT_THAT(user.boxText(), Says("21 salariés"));
    user.click("Fermer");
    EXPECT_THAT(pdf.text(), Says("Bordereau"));

    QFile written(productPath("DAS.TXT"));
    ASSERT_TRUE(written.open(QIODevice::ReadOnly));
    const QByteArray file = written.readAll();
    EXPECT_TRUE(file.contains("0058001"));
    EXPECT_TRUE(file.contains("AUBRY"));
    EXPECT_EQ(parametresSociete().PS_Effectif3112, 19);
}

TEST_F(DasScreens, AFundIsDeclaredFromItsPanel)
{
    user.press(Qt::Key_Escape);
    user.command("Déclaration aux caisses de retraite");
    ASSERT_EQ(user.screenNumber(), 626);
    user.click("Préparer une caisse");
    EXPECT_EQ(user.text("Caisse"), "2"); // the pension fund
    user.click("OK");
    EXPECT_TRUE(user.waitFor([&] { return user.screenNumber() == 6605; }, 60000));
    EXPECT_THAT(user.boxText(), Says("21 déclarations de salariés, 2 établissements"));
    user.click("Fermer");

    user.click("Salariés");
    EXPECT_THAT(user.rows(), SizeIs(21));
    user.selectRow("0020");
    user.command("Modifier");
    user.fill("Tranche A", "12345");
    user.command("Enregistrer");
    user.press(Qt::Key_Escape);

    user.click("Imprimer"); // the employees
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), Says("Tranche A"));
    user.click("Fichier d'une caisse");
    user.fill("Caisse", "2");
    user.file = productPath("CRC.TXT");
    user.click("OK");
    EXPECT_THAT(user.boxText(), Says("21 salariés"));
    QFile written(productPath("CRC.TXT"));
    ASSERT_TRUE(written.open(QIODevice::ReadOnly));
    EXPECT_TRUE(written.readAll().contains("A0012345"));
}

TEST_F(DasScreens, SomebodyMayBeAddedByHandOnceForAnEstablishment)
{
    user.press(Qt::Key_Escape);
    user.command("Salariés déclarés");
    for (const char* site : {"1", "1"}) {
        user.command("Créer");
        user.fill("Matricule", "0002");
        user.fill("Établissement", site);
        user.fill("Base brute", "1000");
        user.command("Enregistrer");
    }
    EXPECT_THAT(user.boxText(), Says("existe déjà"));
    user.press(Qt::Key_Return);
    const auto das = openFile<F_DAS>();
    ASSERT_TRUE(hasRecord(SPREMIERE(das, 1)));
    EXPECT_EQ(das->SA_No_Salarie, "BENALI");
    EXPECT_EQ(das->FP_NumeroSecu, "1801149999064");
    EXPECT_FALSE(hasRecord(SAVANCER(das, 1)));
}

TEST_F(DasScreens, FeesArePrintedWithTheirTotal)
{
    user.press(Qt::Key_Escape);
    user.command("Honoraires versés");
    double total = 0;
    for (const F_HONO& fee : records(openFile<F_HONO>(), 1))
        total += totalVerse(fee);
    user.command("Imprimer");
    user.click("Imprimer");
    QString sum = QLocale("fr").toString(total, 'f', 2);
    EXPECT_THAT(pdf.text(), Says(sum.replace(QChar(0x202F), ' ')));
}

TEST_F(DasScreens, AFurtherStayIsALineOfItsOwn)
{
    ASSERT_EQ(CRC_X_LancePreparation({.caisse = 2}).issue, BilanDAS::Preparee);
    user.press(Qt::Key_Escape);
    user.command("Déclaration aux caisses de retraite");
    user.click("Salariés");
    user.selectRow("0002");
    user.command("Dupliquer");
    user.fill("Entrée", "01/07/2026"); // the first line still covers the year
    EXPECT_THAT(user.boxText(), Says("dans une autre période"));
    user.press(Qt::Key_Return);
    user.press(Qt::Key_Escape);

    user.command("Modifier");
    user.fill("Sortie", "30/06/2026");
    user.command("Enregistrer");
    EXPECT_THAT(user.boxText(), Says("Calculer à nouveau"));
    user.press(Qt::Key_Return);
    user.command("Dupliquer");
    user.fill("Sortie", "");
    user.fill("Entrée", "01/07/2026");
    user.command("Enregistrer");
    user.press(Qt::Key_Return);

    double sum = 0;
    int stays = 0;
    for (const F_CRC& line : records(openFile<F_CRC>(), 1)) {
        if (line.SA_Matricule != "0002")
            continue;
        ++stays;
        sum += line.RS_.SalaireTotal;
        EXPECT_EQ(line.RS_GenerationDate, 1);
    }
    EXPECT_EQ(stays, 2);
    EXPECT_NEAR(sum, 58800, 1);
}

} // namespace
} // namespace ravo::test
