// The annual declaration of the sample company's year, from its panel.
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_CRC.h"
#include "core/datamodel/records/F_DAS.h"
#include "core/datamodel/tables/fee_amounts.h"
#include "core/platform/paths.h"
#include "features/das/rules/crc_preparation.h"
#include "features/das/rules/das_file.h"
#include "support/print/printed_pdf.h"
#include "support/program/level_withheld.h"
#include "support/program/program_fixture.h"

#include <QFile>

namespace ravo::test {
namespace {

using ::testing::AllOf;
using ::testing::Each;
using ::testing::Not;
using ::testing::SizeIs;

// What the records of one kind hold, read by the layout of the file: blocks of `size` characters,
// of which the first `prefix` give the kind and the block's rank.
QByteArrayList recordsOf(const QByteArray& file, const QByteArray& kind)
{
    constexpr int size = 128, prefix = 8;
    QByteArrayList found;
    for (qsizetype start = 0; start < file.size(); start += size) {
        const QByteArray block = file.mid(start, size);
        if (block.mid(3, 3) != kind)
            continue;
        if (block[prefix - 1] == '1')
            found.emplace_back();
        found.back() += block.mid(prefix);
    }
    return found;
}

// A number of the file, as prints show it.
QString shown(const QByteArray& record, int position, int width)
{
    const double amount = record.mid(position - 1, width).toDouble();
    EXPECT_GT(amount, 0) << position;
    return QLocale("fr").toString(amount, 'f', 2).replace(QChar(0x202F), ' ');
}

class DasScreens : public ProgramTest {
protected:
    DasScreens() : ProgramTest(SampleCompany::Annual)
    {
        user.command("Déclaration annuelle (DAS)");
        EXPECT_EQ(user.screenNumber(), 467);
    }

    QString print()
    {
        user.click("Imprimer");
        return pdf.text();
    }

    PrintedPdf pdf;
};

TEST_F(DasScreens, PrepareCorrectAndWriteTheFile)
{
    EXPECT_FALSE(user.enabled("Salariés"));
    EXPECT_FALSE(user.enabled("Fichier complet"));
    user.click("Tout préparer");
    user.click("OK");
    EXPECT_TRUE(user.waitFor([&] { return user.screenNumber() == 6605; }, 60000));
    EXPECT_THAT(user.boxText(), Says("Préparés : 21 déclarations de salariés"));
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), Says("21 déclarations de salariés"));
    user.click("Fermer");

    user.click("Salariés");
    ASSERT_THAT(user.rows(), SizeIs(21));
    user.selectRow("0002");
    user.command("Modifier");
    EXPECT_FALSE(user.enabled("Matricule"));
    user.click("Taxe et présence");
    EXPECT_TRUE(user.enabled("Puis du"));
    EXPECT_FALSE(user.enabled("au#2")) << "a second stay starts before it ends";
    user.click("Bases et revenus");
    user.fill("Base brute", "58001");
    user.command("Enregistrer");
    user.press(Qt::Key_Escape);

    QStringList prints;
    for (const char* report :
         {"Les totaux", "Les salariés déclarés", "Les établissements déclarés"}) {
        user.click(report);
        prints << print();
        user.press(Qt::Key_Escape);
    }

    user.click("Fichier complet");
    user.fill("Nom du contact", "AUBRY");
    user.file = productPath("DAS.TXT");
    user.click("OK");
    EXPECT_THAT(user.boxText(), Says("21 salariés"));
    EXPECT_THAT(user.rows(), Each(Not(Says("|3")))); // no anomaly that refuses it
    user.click("Fermer");
    prints << pdf.text(); // the form that goes with it

    QFile written(productPath("DAS.TXT"));
    ASSERT_TRUE(written.open(QIODevice::ReadOnly));
    const QByteArray file = written.readAll();
    EXPECT_TRUE(user.enabled("Salariés"));
    EXPECT_TRUE(file.contains("0058001"));
    EXPECT_TRUE(file.contains("AUBRY"));
    EXPECT_EQ(parametresSociete().PS_Effectif3112, 19);

    user.click("Fichier complet");
    user.click("Ajouter au fichier d'une autre société");
    user.click("OK");
    EXPECT_THAT(user.boxText(), Says("déjà une déclaration"));
    user.click("Oui");
    user.click("Fermer");
    QFile both(productPath("DAS.TXT"));
    ASSERT_TRUE(both.open(QIODevice::ReadOnly));
    EXPECT_THAT(recordsOf(both.readAll(), "010"), SizeIs(2));

    const QByteArray total = recordsOf(file, "310").value(0);
    const QString gross = shown(total, 40, 12);
    const QString csg = shown(total, 340, 12);
    for (const QString& each : prints) {
        EXPECT_THAT(each, Holds(gross));
        EXPECT_THAT(each, Holds(csg));
    }
}

TEST_F(DasScreens, AFundIsDeclaredFromItsPanel)
{
    user.press(Qt::Key_Escape);
    user.command("Déclaration aux caisses de retraite");
    ASSERT_EQ(user.screenNumber(), 626);
    user.click("Préparer une caisse");
    EXPECT_EQ(user.text("Caisse"), "2"); // the pension fund
    user.fill("Numéro de l'institution", "0123");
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
    const QString employees = print();
    user.click("Imprimer#2");
    const QString sites = print();
    user.click("Fichier d'une caisse");
    user.fill("Caisse", "2");
    user.file = productPath("CRC.TXT");
    user.click("OK");
    EXPECT_THAT(user.boxText(), Says("21 salariés"));
    QFile written(productPath("CRC.TXT"));
    ASSERT_TRUE(written.open(QIODevice::ReadOnly));
    const QByteArray file = written.readAll();
    EXPECT_TRUE(file.contains("A0012345"));

    EXPECT_THAT(user.rows(), Each(Not(Says("|3"))));
    user.click("Fermer");
    const QString form = pdf.text();
    constexpr int size = 564;
    int found = 0;
    for (qsizetype start = 0; start < file.size(); start += size) {
        const QByteArray record = file.mid(start, size);
        const QByteArray kind = record.mid(19, 3);
        if (kind == "300") {
            EXPECT_THAT(sites, Holds(shown(record, 30, 12)));
            EXPECT_THAT(sites, Holds(shown(record, 43, 12)));
            ++found;
        } else if (kind == "310") {
            for (const QString& each : {employees, form}) {
                EXPECT_THAT(each, Holds(shown(record, 35, 12)));
                EXPECT_THAT(each, Holds(shown(record, 48, 12)));
            }
            ++found;
        }
    }
    EXPECT_EQ(found, 3); // two establishments, and the company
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

// His number would be read by typing his code.
TEST_F(DasScreens, NobodyAboveTheUsersLevelIsAddedByHand)
{
    constexpr int above = 5;
    putAtLevel(above, "0002");
    const LevelWithheld level(above);
    user.press(Qt::Key_Escape);
    user.command("Salariés déclarés");
    user.command("Créer");
    user.fill("Matricule", "0002");
    EXPECT_THAT(user.boxText(), Says("pas le droit"));
    user.press(Qt::Key_Return);
    EXPECT_EQ(user.text("N° de sécurité sociale"), "");
}

// With his record goes his level: what is left of him is for who may see everybody.
TEST_F(DasScreens, WhoeverHasNoRecordAnyMoreIsHiddenFromALimitedUser)
{
    user.press(Qt::Key_Escape);
    const auto shown = [this] {
        user.command("Salariés déclarés");
        const QString rows = user.rows().join('\n');
        user.press(Qt::Key_Escape);
        return rows;
    };
    user.command("Salariés déclarés");
    for (const char* matricule : {"0002", "0004"}) {
        user.command("Créer");
        user.fill("Matricule", matricule);
        user.fill("Établissement", "1");
        user.command("Enregistrer");
    }
    user.press(Qt::Key_Escape);
    const auto salaries = openFile<F_SAL>();
    ASSERT_TRUE(found(ChercheSalarie(salaries, "0002")) && written(SDETRUIRE(salaries)));
    EXPECT_THAT(shown(), AllOf(Says("0002"), Says("0004")));
    const LevelWithheld level(5);
    EXPECT_THAT(shown(), AllOf(Not(Says("0002")), Says("0004")));
}

TEST_F(DasScreens, ThePanelsPrepareNothingWithoutTheRight)
{
    const QScopedValueRollback rights(currentRights());
    const auto refuses = [&](int right, const char* button) {
        currentRights().set(right, noRights);
        user.click(button);
        EXPECT_THAT(user.boxText(), Says("pas le droit")) << button;
        user.press(Qt::Key_Return);
    };
    refuses(16000, "Tout préparer");
    user.press(Qt::Key_Escape);
    user.command("Déclaration aux caisses de retraite");
    refuses(23802, "Préparer une caisse");
    refuses(23802, "Durées");
}

// What is paid to a beneficiary in an establishment is declared once.
TEST_F(DasScreens, FeesAreTypedPrintedAndDeclared)
{
    user.press(Qt::Key_Escape);
    user.command("Bénéficiaires d'honoraires");
    user.command("Créer");
    user.fill("Code", "SANSNOM");
    user.command("Enregistrer");
    EXPECT_THAT(user.boxText(), Says("raison sociale"));
    for (int i = 0; i < 4 && user.screenNumber() != 0; ++i)
        user.press(Qt::Key_Escape);

    user.command("Honoraires versés");
    for (const char* fee : {"300", "150,4"}) {
        user.command("Créer");
        user.fill("Bénéficiaire", "LEMAITRE");
        user.fill("Établissement", "1");
        user.fill("Date du versement", "31/12/2026");
        user.fill("Commissions", fee);
        user.command("Enregistrer");
    }
    double total = 0;
    for (const F_HONO& fee : records(openFile<F_HONO>(), 1))
        total += totalVerse(fee);
    user.command("Imprimer");
    user.click("Imprimer");
    QString sum = QLocale("fr").toString(total, 'f', 2);
    EXPECT_THAT(pdf.text(), Says(sum.replace(QChar(0x202F), ' ')));

    ASSERT_EQ(DAS_X2_PrepareDeclaration({.deposant = "   1"}).honoraires, 3);
    const FichierDAS file = BDAS_G_ConstruitFichier({.siret = "12345678900012"});
    QByteArrayList commissions;
    for (const QByteArray& fee : recordsOf(file.contenu, "210"))
        commissions << fee.mid(305, 10);
    EXPECT_EQ(commissions.count("0000000450"), 1);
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
