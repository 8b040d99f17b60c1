// The DADS-U declaration of the sample company's year, from the menus.
#include "core/database/company/bases.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/platform/module_path.h"
#include "core/platform/paths.h"
#include "core/runtime/dates.h"
#include "core/session/rights.h"
#include "features/dadsu/rules/declarations_base.h"
#include "features/dadsu/rules/records/F_TDU_ETABLISSEMENT.h"
#include "features/dadsu/rules/records/F_TDU_PERIODE.h"
#include "support/print/printed_pdf.h"
#include "support/program/program_fixture.h"
#include "toolkit/common/employee_numbers.h"
#include "toolkit/screens/bars/explorer_bar.h"

#include <QScopedValueRollback>
#include <QTreeWidget>

namespace ravo::test {
namespace {

using ::testing::AllOf;
using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::Not;
using ::testing::SizeIs;

class AnnualDeclarationScreens : public ProgramTest {
protected:
    AnnualDeclarationScreens() : ProgramTest(SampleCompany::Annual)
    {
        user.command("Déclarations DADS-U");
        user.press(Qt::Key_Return); // what has replaced them
    }

    // That of the end of a preparation.
    void acceptBox(const QString& words = "est prête")
    {
        EXPECT_TRUE(user.waitFor([&] { return user.boxText().contains(words); }, 60000));
        user.press(Qt::Key_Return);
        EXPECT_TRUE(user.waitFor([&] { return user.screenNumber() == 1355; }));
    }

    void prepare()
    {
        user.command("Préparer");
        user.click("Lancer");
        acceptBox();
    }

    PrintedPdf pdf;
};

TEST_F(AnnualDeclarationScreens, PrepareCheckCorrectAndTransfer)
{
    prepare();
    ASSERT_THAT(user.rows(), SizeIs(1));
    {
        const BaseDADSU base(GSOC_CheminBase());
        const auto periods = base.fichier<F_TDU_PERIODE>();
        ASSERT_TRUE(hasRecord(SPREMIERE(periods, 1)));
        periods->CodePCS = "634c";
        periods->StatutProfessionnel = "02"; // an employee, not a worker
        ASSERT_TRUE(written(SMODIFIER(periods)));
    }
    user.command("Contrôler");
    EXPECT_THAT(user.boxText(), Says("Aucune anomalie. Un point est à vérifier."));
    user.click("Fermer");

    user.command("Consulter les salariés");
    EXPECT_THAT(user.rows(), SizeIs(20));
    user.selectRow("0002 BENALI KARIM");
    user.press(Qt::Key_Tab);
    user.selectRow("Période d'activité : 01/01/2026 - 31/12/2026");
    user.press(Qt::Key_Tab);
    user.type("31/02/2026");
    user.press(Qt::Key_Return);
    EXPECT_THAT(user.boxText(), Says("Une date s'écrit"));
    user.press(Qt::Key_Return);
    user.type("02/01/2026");
    user.press(Qt::Key_Return);
    user.click("Fermer");

    user.command("Transférer");
    EXPECT_THAT(user.boxText(), Says("Un point est à vérifier. Le fichier est écrit"));
    user.click("Fermer");
    EXPECT_TRUE(QFile::exists(productPath("TRANSFERT/AN2026-DADSU-2026-1.TXT")));

    const BaseDADSU base(GSOC_CheminBase());
    int corrected = 0;
    for (const F_TDU_PERIODE& each : records(base.fichier<F_TDU_PERIODE>(), 1))
        corrected += each.Debut == JourDepuisDate(2, 1, 2026);
    EXPECT_EQ(corrected, 1);

    user.command("Supprimer");
    user.click("Oui");
    EXPECT_THAT(user.rows(), SizeIs(0));
}

TEST_F(AnnualDeclarationScreens, CountWhomEachSiteEmployedOnTheLastDay)
{
    user.command("Liste des salariés");
    user.selectRow("CHARPENTIER");
    user.command("Modifier");
    while (!user.shows("Établissement"))
        user.press(Qt::Key_PageDown, Qt::ControlModifier);
    user.fill("Établissement", "2"); // from the next year on
    user.command("Enregistrer");
    user.click("Valider");
    user.command("Nouveau salarié"); // who never came
    user.fill("Nom", "Petit");
    user.fill("Prénom", "Anne");
    user.command("Enregistrer");
    while (user.screenNumber() != 1355)
        user.press(Qt::Key_Escape);

    prepare();
    std::vector<int> counts;
    const BaseDADSU base(GSOC_CheminBase());
    for (const F_TDU_ETABLISSEMENT& each : records(base.fichier<F_TDU_ETABLISSEMENT>(), 1))
        counts.push_back(each.Effectif);
    EXPECT_THAT(counts, ElementsAre(14, 5));
}

TEST_F(AnnualDeclarationScreens, ShowNobodyWhoseRecordTheUserMayNotOpen)
{
    constexpr int hisLevel = 5;
    constexpr int salariesDeclares = 686;
    prepare();
    const auto salaries = openFile<F_SAL>();
    ASSERT_TRUE(found(ChercheSalarie(salaries, "0002")));
    salaries->SA_Confidentialite = hisLevel;
    ASSERT_TRUE(written(SMODIFIER(salaries)));
    const QScopedValueRollback rights(currentRights());
    for (const int function : {DroitSalarie::Modifier, DroitSalarie::Consulter})
        currentRights().set(function, allRights & ~(1 << hisLevel));

    user.command("Consulter les salariés");
    EXPECT_THAT(user.rows(), SizeIs(19));
    EXPECT_THAT(user.rows(), Not(Contains(Says("BENALI"))));
    user.click("Fermer");
    user.command(Command{Command::Screen, salariesDeclares});
    EXPECT_THAT(pdf.text(),
                AllOf(Says("AUBRY"), Not(Says("BENALI")), Says("niveau de confidentialité : 1")));
}

class DeclarationOfAnOpenYear : public ProgramTest {};

TEST_F(DeclarationOfAnOpenYear, NamesWhoHasPayLeftToCalculate)
{
    user.command("Déclarations DADS-U");
    user.press(Qt::Key_Return);
    user.command("Préparer");
    user.choose("Période", "A0 - Année en cours");
    const QString end = user.text("au");
    user.fill("au", "");
    EXPECT_EQ(user.text("au"), end);
    user.click("Lancer");
    ASSERT_TRUE(user.waitFor([&] { return user.boxText().contains("elle n'a pas tout"); }, 60000))
        << user.boxText().toStdString();
    EXPECT_THAT(user.boxText(), AllOf(Says("n'est pas clôturé"), Says("0001 AUBRY")));
    user.press(Qt::Key_Return);
}

TEST_F(AnnualDeclarationScreens, NameTheModuleThatAnInstallationHasLost)
{
    const QScopedValueRollback lost(moduleFolder(), QDir::currentPath() + '/');
    user.command("Préparer");
    user.click("Lancer");
    ASSERT_TRUE(user.waitFor([&] { return !user.boxText().isEmpty(); }, 60000));
    EXPECT_THAT(user.boxText(), Says("QUIMBREL30.dll"));
    user.press(Qt::Key_Return);
    user.press(Qt::Key_Escape);
    EXPECT_THAT(user.rows(), SizeIs(0));
}

TEST_F(AnnualDeclarationScreens, ArePrintedFromTheBar)
{
    prepare();
    const std::pair<int, const char*> prints[] = {
        {657, "NIC 00021"},        {686, "0015 N'DIAYE AWA, 15/06 - 31/12"},
        {680, "MS-2016-0418"},     {689, "3 050,00"},
        {687, "Agence de Nantes"}, {659, "Liste électorale"},
        {656, "Aucune anomalie"}};
    for (const auto& [action, words] : prints) {
        user.command(Command{Command::Screen, action});
        EXPECT_THAT(pdf.text(), Says(words)) << action;
        if (action == 659) {
            EXPECT_EQ(pdf.text().count("0015 N'DIAYE"), 1) << "moved in June, votes once";
        }
    }
}

TEST_F(AnnualDeclarationScreens, AContactOfTheAddressBookAnswersForTheDeclarations)
{
    user.run([&] { user.screen().find<TQNExplorerBar>()->select(6800); });
    user.command("Créer");
    user.fill("Contact", "CABINET");
    EXPECT_EQ(user.text("Nom"), "GIRARD");
    EXPECT_FALSE(user.enabled("Nom")); // it is his
    user.fill("Contact", "");
    EXPECT_TRUE(user.enabled("Nom"));
    user.press(Qt::Key_Escape);
}

TEST_F(AnnualDeclarationScreens, StayOpenBehindEachScreenThatTheBarOpens)
{
    auto* const links = user.screen().find<TQNExplorerBar>()->findChild<QTreeWidget*>();
    QStringList opened;
    for (QTreeWidgetItemIterator link(links, QTreeWidgetItemIterator::NoChildren |
                                                 QTreeWidgetItemIterator::Enabled);
         *link; ++link) {
        const QString title = (*link)->text(0);
        user.run([&] { links->scrollToItem(*link); });
        user.click(*links->viewport(), links->visualItemRect(*link).center());
        if (user.screenNumber() != 1355)
            opened << title;
        for (int depth = 0; depth < 3 && user.screenNumber() != 1355; ++depth)
            user.press(Qt::Key_Escape);
        ASSERT_EQ(user.screenNumber(), 1355) << title.toStdString();
    }
    EXPECT_THAT(opened, AllOf(Contains("Société"), Contains("Paramètres de paie"), SizeIs(16)));
}

TEST_F(AnnualDeclarationScreens, AreRectifiedCompletedAndPurged)
{
    user.command(Command{Command::Screen, 658}); // only reports the periods
    user.click("Lancer");
    EXPECT_TRUE(user.waitFor([&] { return user.screenNumber() == 1355; }));
    EXPECT_THAT(pdf.text(),
                AllOf(Says("0018 ROUSSEL Pierre"), Says("du 01/01/2026 au 31/01/2026")));
    EXPECT_THAT(user.rows(), SizeIs(0));

    prepare();
    user.command(Command{Command::Screen, 655});
    EXPECT_EQ(user.screenNumber(), 1290);
    user.click("Lancer");
    acceptBox("ajoutés à la déclaration : 0.");
    user.command(Command{Command::Screen, 654});
    EXPECT_THAT(user.rows(), SizeIs(2));
    EXPECT_THAT(user.currentRow(), Says("53 - Rectificative"));
    user.command("Préparer");
    EXPECT_EQ(user.text("Identifiant"), "2026_01_A00_0002");
    user.click("Lancer");
    EXPECT_THAT(user.boxText(), Says("déjà été préparée"));
    user.click("Non");
    user.click("Fermer");

    user.command(Command{Command::Screen, 661});
    user.fill("Date", "01/01/2027");
    user.click("OK");
    EXPECT_THAT(user.boxText(), Says("supprimées : 2"));
    user.press(Qt::Key_Return);
    EXPECT_THAT(user.rows(), SizeIs(0));
}

TEST_F(AnnualDeclarationScreens, OfFeesAloneOpenOnThoseOfTheChosenSites)
{
    user.command("Préparer");
    user.choose("Nature", "12 - Honoraires seuls");
    user.click("Critères");
    user.choose("Autre critère", "Établissement");
    user.click("Ajouter");
    user.selectRow("Établissement");
    user.press(Qt::Key_Tab);
    user.type("1"); // the last one
    user.press(Qt::Key_Return);
    user.click("OK");
    EXPECT_EQ(user.text("Établissements déclarés"), "1 sur 2");
    user.click("Lancer");
    acceptBox();
    user.selectRow("12 - Honoraires seuls");
    user.press(Qt::Key_Return);
    EXPECT_EQ(user.screenNumber(), 6800);
    EXPECT_THAT(user.rows(), ElementsAre("Cabinet BRÉRON Conseil"));
}

TEST_F(AnnualDeclarationScreens, OfAMonthAreFilteredByYearAndMonth)
{
    user.press(Qt::Key_Escape);
    user.command("Déclarations mensuelles (DNA)");
    user.press(Qt::Key_Return);
    user.command("Préparer");
    user.click("Lancer");
    EXPECT_TRUE(user.waitFor([&] { return user.boxText().contains("est prête"); }, 60000));
    user.press(Qt::Key_Return);
    ASSERT_THAT(user.rows(), SizeIs(1));
    user.choose("Mois", "Janvier");
    EXPECT_THAT(user.rows(), SizeIs(0));
    user.choose("Mois", "Décembre");
    EXPECT_THAT(user.rows(), SizeIs(1));
    user.choose("Année", "La précédente");
    EXPECT_THAT(user.rows(), SizeIs(0));
}

TEST_F(AnnualDeclarationScreens, AreExplainedInTheEmployeesFields)
{
    user.command("Liste des salariés");
    user.selectRow("BENALI");
    user.command("Modifier");
    EXPECT_THAT(user.field("N° de sécurité sociale").toolTip(), Says("S30.G01.00.001"));
}

} // namespace
} // namespace ravo::test
