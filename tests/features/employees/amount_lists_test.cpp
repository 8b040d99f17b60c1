// The lists of advances, of the profit sharing and of item values.
#include "core/payroll/loans/advances.h"
#include "list_fixture.h"

#include <QRegularExpression>

namespace ravo::test {
namespace {

TEST_F(EmployeeList, AnAdvanceForTheMarkedReadsBackAndIsPaidOnce)
{
    deny(DroitListe::Acomptes, 3);
    currentRights().set(14400, noRights); // he notes them, and somebody else withholds them
    staff("0006", "TENU", "ADM");
    const ChildProcess other = holdElsewhere("0006");
    const auto tellsWhoIsLeftOut = [this] {
        EXPECT_THAT(user.boxText(), Says("0006  TENU"));
        user.click("OK");
    };
    menu(142);
    EXPECT_EQ(shown(), "1236");
    user.command(Command{Command::Field, CommandeListe::ChoisirAcompte + 1});
    user.command("Tout marquer");
    EXPECT_EQ(user.text("Salariés marqués"), "3");
    user.command("Montant commun");
    user.fill("À verser", "250,50");
    user.click("OK");
    tellsWhoIsLeftOut();
    EXPECT_THAT(user.rows().first(), Says("250,50"));
    EXPECT_EQ(advance("0003", 263).ElementAVerser.value(), 250.5);
    EXPECT_EQ(advance("0003", 262).ElementAVerser.value(), 0);
    EXPECT_EQ(advance("0002", 263).ElementAVerser.value(), 0);
    EXPECT_EQ(advance("0006", 263).ElementAVerser.value(), 0);

    user.command("Noter comme versé");
    user.click("Oui");
    tellsWhoIsLeftOut();
    EXPECT_EQ(advance("0001", 263).ValeurAVerser, 250.5);
    EXPECT_TRUE(hasAcompteToIntegrate(Get_PCumulSalarie(files()), 0b10));

    user.command("Montant commun");
    user.fill("À verser", "100");
    user.click("OK");
    tellsWhoIsLeftOut();
    EXPECT_THAT(user.boxText(), Says("MARTIN"));
    user.click("OK");
    EXPECT_EQ(advance("0001", 263).ElementAVerser.value(), 250.5);

    user.selectRow("MARTIN");
    user.press(Qt::Key_Return);
    user.fill("À verser", "300");
    user.click("Enregistrer");
    EXPECT_THAT(user.boxText(), Says("250,50"));
    user.click("Non");
    EXPECT_EQ(advance("0001", 263).EtatAcompte, EtatAcompte::AVerser);
    user.press(Qt::Key_Escape);
    user.click("Enregistrer");
    user.click("Oui");
    const Acompte changed = advance("0001", 263);
    EXPECT_EQ(changed.ElementAVerser.value(), 300);
    EXPECT_EQ(changed.EtatAcompte, EtatAcompte::Aucun);
    EXPECT_EQ(changed.DateDePaiement, 0);
}

TEST_F(EmployeeList, WithNobodyTickedTheSelectedOneIsPaidAndHisPayslipWithholdsIt)
{
    menu(142);
    user.selectRow("MARTIN");
    user.command("Noter comme versé");
    EXPECT_THAT(user.boxText(), ::testing::AllOf(Says("Rien à verser"), Says("MARTIN")));
    user.click("OK");
    user.press(Qt::Key_Return);
    user.fill("À verser", "200");
    user.click("Enregistrer");
    user.command("Reprendre l'acompte habituel"); // he has none
    user.click("Oui");
    user.command("Noter comme versé");
    EXPECT_THAT(user.boxText(),
                ::testing::AllOf(Says("MARTIN"), Says("200,00 €"), Not(Says("FABRE"))));
    user.click("Oui");
    EXPECT_EQ(advance("0001").EtatAcompte, EtatAcompte::Integre);
    EXPECT_EQ(acompteIntegre(*files().owner(), select("0001"), 1), 200);
}

TEST_F(EmployeeList, TickedEmployeesWhomAFilterHidesAreNotPaidWithoutAWord)
{
    menu(142);
    user.command("Tout marquer");
    user.command("Calculés");
    EXPECT_EQ(shown(), "3");
    user.command("Montant commun");
    EXPECT_THAT(user.boxText(), Says("3 lignes marquées, dont 2"));
    user.press(Qt::Key_Return);
    EXPECT_FALSE(user.shows("À verser"));
    user.command("Tous les salariés");
    user.command("Montant commun");
    EXPECT_TRUE(user.shows("À verser"));
    user.click("Annuler");
    user.command("Filtrer");
    user.fill("Matricule", "0003");
    user.click("OK");
    EXPECT_EQ(shown(), "3");
    user.command("Montant commun");
    EXPECT_THAT(user.boxText(), Says("3 lignes marquées, dont 2"));
    user.press(Qt::Key_Return);
    EXPECT_FALSE(user.shows("À verser"));
}

TEST_F(EmployeeList, TheListOfPayslipsSavesAnAdvanceAndReleasesTheEmployee)
{
    user.run([] { SAL_L_OuvreListe(GenreListe::Bulletins); });
    user.command(Command{Command::Field, CommandeListe::ChoisirAcompte});
    user.fill("À verser", "120");
    user.click("Enregistrer");
    EXPECT_EQ(advance("0001").ElementAVerser.value(), 120);
    EXPECT_TRUE(holdElsewhere("0001").isReady());
}

TEST_F(EmployeeList, TheProfitSharingStartsFromThePlansConstants)
{
    menu(212);
    user.press(Qt::Key_Return);
    EXPECT_EQ(user.text("Plafond").remove(QRegularExpression("[^0-9,]")), "144180,00");
    user.fill("Salaire", "30000");
    user.fill("Part attribuée", "1200,50");
    user.click("Enregistrer");
    user.command("Verrouiller ou déverrouiller");
    EXPECT_THAT(user.currentRow().remove(QRegularExpression("[^0-9,|]")), Says("|144180,00|"));
    user.command("Afficher la valeur des constantes");
    EXPECT_THAT(user.currentRow(), Says("PART_PLAF"));

    select("0001");
    const Participation stored = SAL_L_LitCumul271(files()).value();
    EXPECT_EQ(stored.ValeurSalaire, 30000);
    EXPECT_EQ(stored.ValeurRepartition, 1200.5);
    EXPECT_TRUE(stored.SalaireModifie && stored.Verrouille);
}

// They are for the employees marked then, and for nobody once they are given up.
TEST_F(EmployeeList, CommonValuesOfTheProfitSharingThatAreGivenUpReachNobody)
{
    menu(212);
    user.command("Tout marquer");
    user.command("Valeurs communes");
    user.fill("Plancher", "500");
    user.click("Annuler");
    user.command("Verrouiller ou déverrouiller");
    select("0001");
    EXPECT_EQ(SAL_L_LitCumul271(files()).value().ElementPlancher.code(), "PART_PLANC");
}

TEST_F(EmployeeList, ItemValuesFollowTheSelectedEmployee)
{
    select("0003");
    enter(310, Element::MontantSalarial, 432);
    save();
    user.run([] { SAL_L_OuvreListe(GenreListe::ValeursRubriques); });
    const auto amountOf = [&](const QString& code) {
        auto& items = *dynamic_cast<TList2*>(user.screen().ChampListe(2));
        for (int row = 0; row < items.rowCount(); ++row) {
            if (items.text(row, 0) == code)
                return items.text(row, 5);
        }
        return QString();
    };
    EXPECT_EQ(amountOf("200"), "(Calculé)");
    EXPECT_THAT(amountOf("310"), Not(Says("432")));
    user.selectRow("FABRE");
    EXPECT_THAT(amountOf("310"), Says("432"));
}

} // namespace
} // namespace ravo::test
