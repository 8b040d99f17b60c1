// Pay, stoppages and certificates go to the declaration program, from the menus.
#include "core/database/company/bases.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/online/deposit_folder.h"
#include "core/platform/settings.h"
#include "features/exchange/rules/exchange.h"
#include "features/exchange/rules/stoppages.h"
#include "support/program/level_withheld.h"
#include "support/program/program_fixture.h"

namespace ravo::test {
namespace {

using ::testing::Contains;
using ::testing::ElementsAre;

constexpr int infoBox = 124;

class ExchangeScreens : public ProgramTest {
protected:
    using ProgramTest::ProgramTest;

    static void SetUpTestSuite() { userSettings().setValue("Depot/Programme", "true"); }

    // Runs the exchange, and answers the lines of the file that it leaves.
    QStringList exported()
    {
        user.click("Lancer");
        EXPECT_TRUE(user.waitFor([&] { return user.screenNumber() == infoBox; }, 60000));
        EXPECT_THAT(user.boxText(), Says("Rien n'est encore déclaré"));
        user.press(Qt::Key_Return);
        const QDir folder(TCallMutualisation::dossier());
        const QStringList files = folder.entryList({"*.txt"}, QDir::Files, QDir::Time);
        return files.isEmpty()
                   ? QStringList()
                   : QString::fromUtf8(contentOf(folder.filePath(files[0]))).split('\n');
    }
    static int count(const QStringList& lines, const QString& name)
    {
        return int(lines.filter(QRegularExpression('^' + name + '\t')).size());
    }
};

class YearExchange : public ExchangeScreens {
protected:
    YearExchange() : ExchangeScreens(SampleCompany::Annual) {}
};

TEST_F(YearExchange, ThePeriodAndACertificateAreExported)
{
    user.command("Période de paie");
    const QString end = user.text("Jusqu'au");
    user.fill("Jusqu'au", "01/01/2020");
    EXPECT_EQ(user.focusedLabel(), "Jusqu'au") << "the period starts later";
    user.fill("Jusqu'au", end);
    const QStringList year = exported();
    EXPECT_EQ(count(year, "BULLETIN"), int(SFINFO(openFile<F_HAFF>(), true).used));

    // Once all of it is declared, nothing is sent again, nor a day of the next period.
    const QString sent = QDir("TRANSFERT/DEPOT").entryList({"*.json"}).value(0);
    writeFile("TRANSFERT/DEPOT/" + sent.section('-', 0, 5) + ".retour",
              QDate::fromString(end, "dd/MM/yyyy").toString(Qt::ISODate).toLatin1());
    user.command("Période de paie");
    user.click("Lancer");
    EXPECT_THAT(user.messages(), Contains(8214));
    user.press(Qt::Key_Return);
    user.click("Fermer");

    user.command("Période de paie");
    user.choose("Période à déclarer", "Un contenu et une période choisis");
    user.click("Contenu et période");
    user.click("Bulletins");
    user.fill("Du", "01/12/2026");
    user.click("OK");
    const QStringList december = exported();
    EXPECT_EQ(count(december, "BULLETIN"), 0);
    EXPECT_EQ(count(december, "SALARIE"), count(year, "SALARIE") - 1) << "one left in January";

    user.command("Liste des salariés");
    user.selectRow("ROUSSEL");
    user.command("Transmettre l'attestation");
    user.choose("Salariés concernés", "Choisis dans la liste des salariés");
    const QStringList certificate = exported();
    EXPECT_EQ(count(certificate, "ATTESTATION"), 1);
    EXPECT_EQ(count(certificate, "SALARIE"), 1);
    user.command("Transmettre l'attestation");
    user.choose("Salariés concernés", "Partis, et dont l'attestation n'est pas transmise");
    user.click("Lancer");
    EXPECT_THAT(user.messages(), Contains(111)) << "nobody is left";
    user.press(Qt::Key_Return);
}

TEST_F(ExchangeScreens, PayIsSentOnceThereAreAmountsToDeclare)
{
    user.command("Données de la société");
    user.click("Lancer");
    ASSERT_TRUE(user.waitFor([&] { return user.screenNumber() == infoBox; }));
    EXPECT_THAT(user.boxText(), Says("pas de paie"));
    user.press(Qt::Key_Return);

    user.command("Données de la société");
    user.click("Créer les montants à déclarer");
    user.press(Qt::Key_Return);
    EXPECT_GT(count(exported(), "BULLETIN"), 10);
}

TEST_F(ExchangeScreens, AStoppageIsOfferedUntilItIsSent)
{
    ASSERT_EQ(arretsATransmettre().count(), 1);
    user.command("Arrêts de travail");
    user.command("Transmettre des arrêts");
    user.selectRow("09/02/2026");
    user.command("Cocher");
    user.command("Choisir");
    EXPECT_EQ(count(exported(), "ARRET"), 1);
    EXPECT_EQ(arretsATransmettre().count(), 0);

    user.command("Transmettre des arrêts");
    user.selectRow("12/01/2026");
    user.press(Qt::Key_Return);
    user.click("Lancer");
    EXPECT_THAT(user.boxText(), Says("déjà transmis"));
    user.click("Non");
    user.choose("Arrêts à transmettre", "Tous ceux qui n'ont pas encore été transmis");
    user.click("Lancer");
    EXPECT_THAT(user.boxText(), Says("Aucun arrêt"));
    user.press(Qt::Key_Return);
}

TEST_F(ExchangeScreens, NothingIsSentOfWhoeverIsAboveTheUsersLevel)
{
    constexpr int above = 5;
    putAtLevel(above, "0010"); // the only one who has a stoppage to send
    const LevelWithheld level(above);
    user.command("Liste des salariés");
    user.command("Transmettre des arrêts");
    user.click("Lancer");
    EXPECT_THAT(user.boxText(), Says("hors de votre niveau de confidentialité : 1"));
    EXPECT_EQ(arretsATransmettre().count(), 1);
}

} // namespace
} // namespace ravo::test
