// Loans, work stoppages, alerts and the social report, through the menus.
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/records/F_AMORTIS.h"
#include "core/datamodel/records/F_BILCUM.h"
#include "support/print/printed_pdf.h"
#include "support/program/program_fixture.h"
#include "toolkit/screens/lists/list_commands.h"

namespace ravo::test {
namespace {

using LoanScreens = ProgramTest;

TEST_F(LoanScreens, ALoanIsPaidOut)
{
    user.command("Tous les prêts");
    const int list = user.screenNumber();
    ASSERT_EQ(user.rows().size(), 3);
    user.selectRow("Travaux");
    user.command(Command{Command::Field, Commande::Marquer});
    user.command("Débloquer");
    user.fill("Date du déblocage", "02/02/2026");
    user.click("OK");
    ASSERT_EQ(user.screenNumber(), list);
    EXPECT_THAT(user.rows().last(), Says("En cours"));

    // What is left of it is no longer withheld.
    user.command("Remboursement partiel");
    user.fill("Montant remboursé", "500");
    user.fill("Date du remboursement", "");
    user.click("OK");
    EXPECT_THAT(user.boxText(), Says("Donnez la date"));
    user.press(Qt::Key_Return);
    user.fill("Date du remboursement", "02/02/2026");
    user.click("OK");
    EXPECT_THAT(user.rows().last(), Says("||3 500,00|"));

    // Nor is it a loan repaid in part once it is repaid.
    user.command("Remboursement total");
    user.click("OK");
    EXPECT_THAT(user.rows().last(), Says("|0,00|Soldé"));
}

// A limit may have moved a part of it.
TEST_F(LoanScreens, TheListHasTheAmountOfTheNextInstalment)
{
    const auto echeances = openFile<F_AMORTIS>();
    ASSERT_TRUE(hasRecord(SPREMIERE(echeances, 1)));
    echeances->AP_Annuite = 12.34;
    ASSERT_TRUE(written(SMODIFIER(echeances)));
    user.command("Tous les prêts");
    EXPECT_THAT(user.rows().join('\n'), Says("|12,34|"));
}

TEST_F(LoanScreens, TheSameLoanGoesToEachOfTheSelected)
{
    user.command("Salariés et leurs prêts");
    user.selectRow("AUBRY");
    user.selectRow("BENALI", Qt::ControlModifier);
    user.command("Prêter aux salariés marqués");
    user.fill("Montant", "300");
    user.fill("Durée", "3");
    user.fill("Première échéance", "28/02/2026");
    user.click("Enregistrer");
    user.command("Tous les prêts");
    EXPECT_EQ(user.rows().size(), 5);
}

// The decision would go to the ticked one, not to the one that the user sees.
TEST_F(LoanScreens, ATickedLoanThatAFilterHidesIsNotRepaidWithoutAWord)
{
    user.command("Tous les prêts");
    user.selectRow("Avance sur salaire");
    user.command(Command{Command::Field, Commande::Marquer});
    user.command("Filtrer");
    user.fill("N°", "2");
    user.click("OK");
    ASSERT_EQ(user.rows().size(), 1);
    user.command("Remboursement total");
    EXPECT_THAT(user.boxText(), Says("1 ligne marquée, dont 1"));
    user.press(Qt::Key_Return);
    EXPECT_FALSE(user.shows("Date du remboursement"));
}

// The window of a loan stays open while a decision is taken on it.
TEST_F(LoanScreens, AnOpenWindowUndoesNoDecision)
{
    user.command("Tous les prêts");
    TMyMDIChild& list = user.screen();
    user.selectRow("Travaux");
    user.command("Modifier");
    TMyMDIChild& loan = user.screen();
    user.fill("Libellé", "Travaux du toit");
    user.fill("Montant", "9000");
    user.switchTo(list);
    user.selectRow("Travaux");
    user.command(Command{Command::Field, Commande::Marquer});
    user.command("Débloquer");
    user.fill("Date du déblocage", "02/02/2026");
    user.click("OK");

    user.switchTo(loan);
    user.press(Qt::Key_S, Qt::ControlModifier);
    EXPECT_THAT(user.boxText(), Says("Ses conditions sont figées"));
    user.click("OK");
    EXPECT_THAT(user.rows().last(), Says("Travaux du toit"));
    EXPECT_THAT(user.rows().last(), Says("En cours"));
    EXPECT_THAT(user.rows().last(), Says("4 000,00"));
}

TEST_F(LoanScreens, TheLastTypedOfTheDurationAndTheInstalmentGivesTheOther)
{
    user.command("Liste des salariés");
    user.selectRow("AUBRY");
    user.command("Prêts");
    user.command("Créer");
    user.fill("de", "100");
    user.fill("Montant", "950");
    EXPECT_EQ(user.text("Durée"), "10");
    user.fill("Durée", "5");
    EXPECT_THAT(user.text("de"), Says("190,00"));
    user.fill("de", "180"); // only the last one differs
    EXPECT_EQ(user.text("Durée"), "5");
    user.fill("de", "50");
    EXPECT_EQ(user.text("Durée"), "19");
}

TEST_F(LoanScreens, AnInstalmentAboveATenthOfThePayIsSaidBeforeTheMoneyIsLent)
{
    user.command("Liste des salariés");
    user.selectRow("FONTAINE");
    user.command("Prêts");
    user.command("Créer");
    const int record = user.screenNumber();
    user.fill("Montant", "3000");
    user.fill("Durée", "6");
    user.fill("Première échéance", "28/02/2026");
    user.command("Enregistrer");
    EXPECT_THAT(user.boxText(), Says("FONTAINE Marc : 205,20 au plus"));
    user.click("Non");
    ASSERT_EQ(user.screenNumber(), record);
    user.fill("de", "200");
    user.command("Enregistrer");
    EXPECT_NE(user.screenNumber(), record);
}

// Closing tells what is missing, then lets the user give up.
TEST_F(LoanScreens, AnUnfinishedLoanIsNoTrap)
{
    user.command("Liste des salariés");
    user.selectRow("AUBRY");
    user.command("Prêts");
    const int list = user.screenNumber();
    user.command("Créer");
    user.fill("Montant", "600");
    user.press(Qt::Key_Escape);
    EXPECT_THAT(user.boxText(),
                Says("À renseigner : durée, ou montant des échéances, première échéance"));
    user.press(Qt::Key_Return);
    user.click("Oui");
    EXPECT_EQ(user.screenNumber(), list);
    EXPECT_TRUE(user.rows().isEmpty());
}

TEST_F(LoanScreens, ItIsPaidBackByAnItemThatExists)
{
    user.command("Tous les prêts");
    user.selectRow("Travaux");
    user.command("Modifier");
    user.fill("Rubrique de remboursement", "31999");
    EXPECT_THAT(user.boxText(), Says("Ce code n'existe pas."));
}

TEST_F(LoanScreens, EachReportPrintsUnderItsTitle)
{
    for (const char* report : {"Liste des prêts", "Échéances de la période", "Situation à une date",
                               "Tableaux d'amortissement", "Échéances par prêteur",
                               "Prêts par salarié", "Taux d'endettement"}) {
        SCOPED_TRACE(report);
        user.command("États des prêts");
        user.choose("État", report);
        user.fill("Du", "01/01/2026");
        const bool debts = report == QString("Taux d'endettement");
        if (debts)
            user.click("Détail des prêts");
        const PrintedPdf pdf;
        user.click("Imprimer");
        EXPECT_TRUE(user.waitFor([&] { return user.screenNumber() == 0; }));
        const QString text = pdf.text();
        EXPECT_THAT(text, Holds(report));
        EXPECT_FALSE(debts && text.contains("déménagement"));
    }
}

TEST_F(LoanScreens, SoDoItsDecisionTheStatisticsAndTheTables)
{
    user.command("Tous les prêts");
    user.selectRow("KOWALSKI Anna");
    user.command(Command{Command::Field, Commande::Marquer});
    user.command("Arrêter");
    user.fill("Motif", "DEPART");
    user.fill("Date de l'arrêt", "28/02/2026");
    user.click("OK");
    user.press(Qt::Key_Escape);

    const auto print = [this](const std::function<void()>& launch) {
        const PrintedPdf pdf;
        launch();
        EXPECT_TRUE(user.waitFor([&] { return !pdf.path().isEmpty(); }));
        while (user.screenNumber() != 0)
            user.press(Qt::Key_Escape);
        return pdf.text();
    };
    const auto launch = [this] { user.click("Imprimer"); };
    user.command("Décisions");
    user.choose("Décision", "Arrêts");
    EXPECT_THAT(print(launch), Holds("KOWALSKI"));
    user.command("Statistiques des prêts");
    EXPECT_THAT(print(launch), Holds("14 200,00"));
    user.command("Imprimer les tables");
    EXPECT_THAT(print([this] { user.click("Imprimer"); }), Holds("VEHIC"));
}

TEST_F(LoanScreens, AStoppageIsEnteredWithItsDaysInEachMonth)
{
    user.command("Arrêts de travail");
    const qsizetype before = user.rows().size();
    user.command("Créer");
    user.fill("Salarié", "0003");
    user.fill("Nature", "0110");
    user.fill("Du", "16/02/2026");
    user.fill("au", "20/02/2026");
    EXPECT_EQ(user.text("Jours indemnisés"), "2,00");
    user.fill("Jours de carence", "1"); // as typed, whatever else is corrected
    user.fill("au", "21/02/2026");
    EXPECT_EQ(user.text("Jours de carence"), "1,00");
    EXPECT_EQ(user.text("Jours indemnisés"), "5,00");
    user.command("Enregistrer");
    EXPECT_EQ(user.rows().size(), before + 1);

    // Two days leave one of the three without benefits to what prolongs them.
    const auto enter = [this](const QString& from, const QString& to) {
        user.command("Créer");
        user.fill("Salarié", "0004");
        user.fill("Nature", "0110");
        user.fill("Du", from);
        user.fill("au", to);
    };
    enter("16/02/2026", "17/02/2026");
    EXPECT_EQ(user.text("Jours indemnisés"), "0,00");
    user.command("Enregistrer");
    enter("18/02/2026", "20/02/2026");
    user.choose("Certificat", "Prolongation");
    EXPECT_EQ(user.text("Jours de carence"), "1,00");
    EXPECT_EQ(user.text("Jours indemnisés"), "2,00");
}

TEST_F(LoanScreens, TheIndicatorsOfTheMonthAreWorkedOutOnceForEachEmployee)
{
    const auto run = [&] {
        user.command("Calculer les indicateurs du mois");
        const int options = user.screenNumber();
        user.click("Lancer");
        EXPECT_TRUE(user.waitFor([&] { return user.screenNumber() != options; }));
        while (user.screenNumber() != 0)
            user.press(Qt::Key_Escape);
        const Day month = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
        int counted = 0;
        for (const F_BILCUM& value : records(openFile<F_BILCUM>(), 1))
            counted += value.IB_Code == "0011" && value.BC_DateDebut == month;
        return counted;
    };
    EXPECT_EQ(run(), 19); // one of the twenty has left
    EXPECT_EQ(run(), 19);
}

} // namespace
} // namespace ravo::test
