// Printing February's payslips of the sample company, and looking back at January's.
#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/payslips/duplicates.h"
#include "core/payroll/periods/period_closing.h"
#include "core/payroll/plan/standard_hire.h"
#include "core/runtime/interaction.h"
#include "core/session/rights.h"
#include "features/payslips/history/duplicate_printing.h"
#include "features/payslips/history/history_screen.h"
#include "features/payslips/printing/payslip_printing.h"
#include "features/payslips/printing/staff_reports.h"
#include "support/print/printed_pdf.h"
#include "support/program/program_fixture.h"
#include "toolkit/preview/preview/preview_window.h"

#include <QApplication>
#include <QScopedValueRollback>
#include <QTimer>

namespace ravo::test {
namespace {

using ::testing::AllOf;
using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::Not;

class PayslipOutput : public ProgramTest {
protected:
    // Leaves `owner` on the employee.
    F_SAL employee(const QString& matricule)
    {
        const auto salaries = owner.files().add<F_SAL>();
        EXPECT_TRUE(found(ChercheSalarie(salaries, matricule)));
        EXPECT_TRUE(LIRE_SAL(owner.files(), salaries->SA_No_Salarie, LireSal::Tout));
        return *salaries;
    }

    void printAll(const QString& output, const QString& folder = {})
    {
        user.command("Éditer les bulletins");
        user.click("Calculer d'abord ceux qui sont à calculer");
        user.choose("Sortie", output);
        if (!folder.isEmpty())
            user.fill("Dossier des PDF", QDir::current().filePath(folder));
        user.click("Lancer");
    }

    bool showsBox(const QString& words)
    {
        return user.waitFor(
            [&] { return user.screenNumber() != 0 && user.boxText().contains(words); }, 60000);
    }

    FileOwner owner;
};

TEST_F(PayslipOutput, PdfFilesMakeTheMonthReadyToClose)
{
    printAll("Un fichier PDF par salarié", "pdf");
    ASSERT_TRUE(showsBox("prêts à être clôturés"));
    user.press(Qt::Key_Return);
    EXPECT_THAT(pdfPages("pdf/" + QDir("pdf").entryList({"0009_*"}).value(0)),
                ElementsAre(AllOf(Holds("Février 2026"), Holds("Prime exceptionnelle 300,00"))));
    EXPECT_TRUE(closeMois().moisCloture);
}

TEST_F(PayslipOutput, EventsAreServedDuringALongRun)
{
    constexpr int added = 200;
    Transaction hiring;
    for (int number = 1; number <= added; ++number)
        ASSERT_TRUE(embaucheSalarie(
            owner.files(), {QString::number(1000 + number), "DURAND", ModeleNonCadre, 2000}));
    ASSERT_TRUE(hiring.commit());

    bool servedMidway = false;
    QTimer timer;
    QObject::connect(&timer, &QTimer::timeout, [&] {
        const auto files = QDir("pdf").entryList({"*.pdf"}).size();
        servedMidway = servedMidway || (files > 0 && files < added);
    });
    timer.start(10);
    printAll("Un fichier PDF par salarié", "pdf");

    ASSERT_TRUE(showsBox("prêts à être clôturés"));
    EXPECT_TRUE(servedMidway);
}

TEST_F(PayslipOutput, APreviewChangesNothing)
{
    printAll("Aperçu à l'écran");
    const auto preview = [] {
        return dynamic_cast<TMDIBrouillon*>(QApplication::activeModalWidget());
    };
    ASSERT_TRUE(user.waitFor([&] { return preview() != nullptr; }, 60000));
    user.run([&] { preview()->reject(); });
    EXPECT_EQ(user.screenNumber(), ecranEditionBulletins);
    EXPECT_EQ(employee("0001").SA_Etat_Paie, EtatPaie::Calcule);
}

TEST_F(PayslipOutput, AnUnwritableFolderIsReported)
{
    writeFile("occupied", "a file");
    printAll("Un fichier PDF par salarié", "occupied/pdf");
    ASSERT_TRUE(showsBox("Aucun bulletin n'a été édité"));
    EXPECT_THAT(user.boxText(), Says("ne peut pas être créé"));
    EXPECT_EQ(employee("0001").SA_Etat_Paie, EtatPaie::Calcule);
}

TEST_F(PayslipOutput, ThoseThatARateHasChangedArePrintedAtTheirNewAmounts)
{
    user.command("Calculer les bulletins");
    user.click("Calculer");
    ASSERT_TRUE(showsBox("calcul"));
    user.press(Qt::Key_Return);
    user.command("Valeurs des constantes");
    user.fill("Vieillesse déplafonnée/Salarié", "1");
    user.click("Enregistrer");
    const PrintedPdf pdf;
    user.command("Éditer les bulletins");
    user.choose("Sortie", "Imprimante, ou un seul document");
    user.click("Lancer");
    ASSERT_TRUE(showsBox("ont changé depuis le calcul"));
    user.press(Qt::Key_Return);
    ASSERT_TRUE(showsBox("prêts à être clôturés"));
    EXPECT_EQ(employee("0001").SA_Etat_Paie, EtatPaie::ACloturer);
}

TEST_F(PayslipOutput, APaperlessPayslipIsLeftOutOfThePrint)
{
    employee("0002");
    owner.files().add<F_RENSSAL>()->FP_BulletinDematerialise = 1;
    ASSERT_TRUE(saveSalarie(owner.files()));
    const PrintedPdf paper;
    printAll("Imprimante, ou un seul document", "pdf");
    ASSERT_TRUE(showsBox("prêts à être clôturés"));
    EXPECT_THAT(paper.text(),
                AllOf(Holds("Hélène AUBRY"), Holds("CHARPENTIER"), Not(Holds("BENALI"))));
    EXPECT_THAT(QDir("pdf").entryList(QDir::Files),
                ElementsAre(Holds("0002_BENALI-Karim_2026-02")));
    EXPECT_EQ(employee("0002").SA_Etat_Paie, EtatPaie::ACloturer);
}

TEST_F(PayslipOutput, TheDestinationDialogAsksForTheFileOfOneDocument)
{
    printHooks().openDocument = nullptr;
    const auto printTo = [&](const QString& destination, std::optional<QString> file) {
        user.run([&] { BCUM_E_ImprimeBulletinSelon(owner); });
        user.click(destination);
        user.file = std::move(file);
        user.click("OK");
    };
    employee("0001");
    printTo("Fichier PDF", std::nullopt);
    EXPECT_EQ(employee("0001").SA_Etat_Paie, EtatPaie::Calcule);

    printTo("Fichier d'impression, à rouvrir plus tard", "bulletin");
    user.press(Qt::Key_Escape); // its preview
    EXPECT_TRUE(QFile::exists("bulletin.SPO"));
    EXPECT_EQ(employee("0001").SA_Etat_Paie, EtatPaie::Calcule);

    printTo("Fichier PDF", "bulletin");
    EXPECT_THAT(pdfPages("bulletin.pdf").value(0), Holds("Hélène AUBRY"));
    EXPECT_EQ(employee("0001").SA_Etat_Paie, EtatPaie::ACloturer);
}

TEST_F(PayslipOutput, JanuarysDuplicateOutlivesARaise)
{
    employee("0001");
    F_CUMSAL* salary = CSAL_X_Lire_Cum_sal(Get_PCumulSalarie(owner), Cumul::SalaireMensuel);
    ValueRef(salary->VB_.ElementCum).setNumber(9000);
    CSAL_X_Ecr_Cum_Sal(Get_PCumulSalarie(owner), *salary);
    ASSERT_TRUE(saveSalarie(owner.files()));
    const PrintedPdf pdf;
    user.run([&] { EXPECT_TRUE(BCUM_E_ImprimeBulletinSelon(owner)); });
    EXPECT_THAT(pdf.text().simplified(), Holds("MONTANT BRUT 9 000,00"));

    user.run([&] { BULLETIN_GereBulletinsSalarie(employee("0001")); });
    user.click("Réimprimer");
    EXPECT_THAT(pdf.text().simplified(),
                AllOf(Holds("Janvier 2026"), Holds("MONTANT BRUT 7 800,00"), Holds("DUPLICATA")));

    user.selectRow("31/01/2026");
    user.click("Corriger la ligne");
    user.fill("Montant", "7900");
    user.click("OK");
    EXPECT_THAT(user.boxText(), Says("Salaire brut : 7 900,00 au lieu de 7 800,00"));
    user.click("Oui"); // the cumuls follow the line
    EXPECT_EQ(employee("0001").SA_Etat_Paie, EtatPaie::ACalculer);
    EXPECT_EQ(Get_PBulletinSalarie(owner).LireLigne<F_BNSSAL>(100)->RB_Rub_.Val_Monsal_annee, 7900);

    user.click("Suivant");
    EXPECT_THAT(user.rows().join(' ').simplified(), Holds("3 355,73"));
    user.click("Fermer");
    user.run(SALIV_L_ReimprimeDuplicata);
    user.click("Lancer");
    EXPECT_EQ(pdf.text().count("du 26/01/2026 au 31/01/2026"), 1); // a week of leave
    EXPECT_THAT(pdf.pages(), AllOf(Contains(Holds("BENALI")), ::testing::Each(Holds("DUPLICATA"))));
}

TEST_F(PayslipOutput, AClosedLineThatIsPutRightLeavesNothingToCorrect)
{
    const PrintedPdf pdf;
    for (const auto& [montant, slip] : {std::pair("7900", true), {"7800", false}}) {
        user.command("Calculer les bulletins");
        user.click("Calculer");
        ASSERT_TRUE(showsBox("calcul"));
        user.press(Qt::Key_Return);
        user.run([&] { BULLETIN_GereBulletinsSalarie(employee("0001")); });
        user.click("Corriger la ligne");
        user.fill("Montant", montant);
        user.click("OK");
        EXPECT_EQ(user.screenNumber() == Boite::Question, slip) << user.boxText().toStdString();
        if (slip)
            user.click("Non"); // the cumuls stay
        user.click("Fermer");

        user.command("Vérifier les cumuls");
        user.click("Lancer");
        ASSERT_TRUE(user.waitFor([&] { return pdf.text().contains("Salariés vérifiés"); }));
        EXPECT_EQ(pdf.text().contains("Coût total du salarié, bulletin du 31/01/2026"), slip);
        EXPECT_EQ(pdf.text().contains("Avec des écarts : 0"), !slip);
        if (user.screenNumber() != 0)
            user.press(Qt::Key_Escape);
    }
}

TEST_F(PayslipOutput, ATruncatedDuplicateIsNamedAndTheOthersArePrinted)
{
    if (GSOC_ModeSQL())
        GTEST_SKIP() << "A server keeps the duplicates in a table.";
    const QString path = cheminDuplicata(employee("0001").SA_No_Salarie, 1);
    ASSERT_TRUE(QFile::resize(path, contentOf(path).size() / 2));
    const PrintedPdf pdf;
    user.run(SALIV_L_ReimprimeDuplicata);
    user.click("Lancer");
    EXPECT_THAT(user.boxText(), Says("0001 AUBRY"));
    user.click("OK");
    EXPECT_THAT(pdf.text(), AllOf(Holds("BENALI"), Not(Holds("AUBRY"))));
}

TEST_F(PayslipOutput, ADraftIsStampedAndLeavesThePayslipAsItWas)
{
    user.command("Calculer les bulletins");
    user.click("Calculer");
    ASSERT_TRUE(showsBox("calcul"));
    user.press(Qt::Key_Return);
    ASSERT_EQ(employee("0001").SA_Etat_Paie, EtatPaie::Calcule);

    const PrintedPdf pdf;
    user.command("Liste des salariés");
    user.command("Bulletins provisoires");
    user.click("Lancer");
    EXPECT_THAT(pdf.pages(), AllOf(Contains(Holds("AUBRY")), ::testing::Each(Holds("PROVISOIRE"))));
    EXPECT_EQ(employee("0001").SA_Etat_Paie, EtatPaie::Calcule);
}

TEST_F(PayslipOutput, ADuplicateIsDeletedOnceConfirmed)
{
    const PrintedPdf pdf;
    employee("0001");
    user.run([&] { BCUM_E_ImprimeBulletinSelon(owner); });
    user.run([&] { BULLETIN_GereBulletinsSalarie(employee("0001"), {.duplicatas = true}); });
    user.click("Supprimer le duplicata");
    user.click("Non");
    EXPECT_THAT(user.rows(), ElementsAre(Holds("|Oui")));
    user.click("Supprimer le duplicata");
    user.click("Oui");
    EXPECT_THAT(user.rows(), ElementsAre(Not(Holds("|Oui"))));
    EXPECT_FALSE(user.enabled("Réimprimer"));
}

TEST_F(PayslipOutput, TheHistoryFollowsTheChosenPayslip)
{
    const PrintedPdf pdf;
    printAll("Imprimante, ou un seul document");
    ASSERT_TRUE(showsBox("prêts à être clôturés"));
    user.press(Qt::Key_Return);
    ASSERT_TRUE(closeMois().moisCloture);

    user.run([&] { BULLETIN_GereBulletinsSalarie(employee("0013")); });
    const auto lines = [&] {
        user.press(Qt::Key_Tab);
        for (int i = 0; i < 8 && !user.rows().join(' ').contains("Salaire de base"); ++i)
            user.press(Qt::Key_Tab);
        return user.rows().join(' ');
    };
    EXPECT_THAT(lines(), AllOf(Holds("Salaire de base"), Not(Holds("Prime exceptionnelle"))));
    user.press(Qt::Key_Escape);
    user.run([&] { BULLETIN_GereBulletinsSalarie(employee("0013")); });
    user.selectRow("31/01/2026");
    EXPECT_THAT(lines(), Holds("Prime exceptionnelle"));
    user.click("Fermer");

    currentRights().set(DroitHistorique::Bulletins + DroitHistorique::Consulter, noRights);
    currentRights().set(DroitHistorique::Bulletins + DroitHistorique::Modifier, noRights);
    user.run([&] { BULLETIN_GereBulletinsSalarie(employee("0013")); });
    EXPECT_THAT(user.messages(), Contains(50));
}

TEST_F(PayslipOutput, AFreeZoneIsChosenByTheCodeOfItsCumul)
{
    user.command("Paramètres de paie");
    user.click("Bulletin imprimé");
    user.fill("Zone 1/Titre", "Base des congés");
    user.fill("Zone 1/Cumul", "BRUT_CONGE");
    user.choose("Zone 1/Période", "Année");
    user.click("Enregistrer");
    const PrintedPdf pdf;
    employee("0001");
    user.run([&] { BCUM_E_ImprimeBulletinSelon(owner); });
    EXPECT_THAT(pdf.text().simplified().section("Base des congés", 1), Holds("15 600,00"));
}

TEST_F(PayslipOutput, TheTotalsAreVerifiedAndListed)
{
    const PrintedPdf pdf;
    user.command("Vérifier les cumuls");
    user.click("Lancer");
    ASSERT_TRUE(user.waitFor([&] { return !pdf.path().isEmpty(); }));
    EXPECT_THAT(pdf.text(), Holds("Avec des écarts : 0"));

    user.command("Historique des bulletins");
    user.click("Continuer");
    user.command("Imprimer");
    user.click("Lancer");
    EXPECT_THAT(pdf.text().simplified(), Holds("Salaire brut 7 800,00 7 800,00"));
}

TEST_F(PayslipOutput, EachEmployeeIsPrintedWithHisOwnCumuls)
{
    const PrintedPdf pdf;
    user.run(startEditionDesCumuls);
    user.click("Lancer");
    // Below the heading, which names whose payslip is still to calculate.
    const QString text = pdf.text().section("Bulletin en cours", 1);
    EXPECT_THAT(text.section("AUBRY", 1).section("BENALI", 0, 0), Holds("7 800,00"));
    EXPECT_THAT(text.section("BENALI", 1).section("CHARPENTIER", 0, 0),
                AllOf(Holds("Salaire brut"), Not(Holds("7 800,00"))));
}

TEST_F(PayslipOutput, AnAdvanceIsPrintedFromItsList)
{
    const PrintedPdf pdf;
    user.command("Acomptes");
    user.selectRow("0002");
    user.press(Qt::Key_Return);
    user.fill("À verser", "312,5");
    user.click("Enregistrer");
    {
        constexpr int withholding = 14400; // left to somebody else
        const QScopedValueRollback rights(currentRights());
        currentRights().set(withholding, noRights);
        user.command("Noter comme versé");
        user.click("Oui");
    }
    user.command("Imprimer");
    user.click("Lancer");
    EXPECT_THAT(pdf.text(), AllOf(Holds("Versé, à intégrer"), Holds("312,50")));
}

} // namespace
} // namespace ravo::test
