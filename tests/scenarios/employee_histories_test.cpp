// An employee's histories, as pages of his window and on their own.
#include "core/datamodel/records/F_HST_SALAIRE.h"
#include "core/payroll/employees/history_rows.h"
#include "core/session/rights.h"
#include "employee_fixture.h"
#include "features/employees/histories/history_screens.h"

using namespace testing;

namespace ravo::test {
namespace {

class EmployeeHistories : public EmployeeScenario {
protected:
    EmployeeHistories() { forgetSubFilesAndHistories(); }
};

TEST_F(EmployeeHistories, ARaiseIsCorrectedInTheHistoryWithoutTouchingTheRecord)
{
    open(PageSalarie::Salaire, "0002");
    const QString ancien = user.text("Salaire mensuel");
    user.fill("Salaire mensuel", "9000");
    page(history(TypeHistorique::Salaire));
    user.click("Enregistrer");
    user.click("Valider");
    ASSERT_EQ(user.rows().size(), 1);
    EXPECT_EQ(user.text("Salaire mensuel"), ancien);
    const auto fiches = all<F_RENSSAL>();

    user.command("Modifier");
    user.fill("Salaire mensuel", "3333");
    user.fill("jusqu'au", "01/01/1990");
    user.click("Oui");
    user.press(Qt::Key_Escape);
    user.press(Qt::Key_Escape); // the first asks, the second goes back
    EXPECT_EQ(user.text("jusqu'au"), "01/01/1990");
    user.command("Fermer");
    user.click("Enregistrer");
    expectMessage(913);
    user.fill("jusqu'au", "15/01/2026");
    user.command("Enregistrer");
    const auto lignes = all<F_HST_SALAIRE>();
    ASSERT_EQ(lignes.size(), 1);
    EXPECT_EQ(lignes[0].AR_SalaireBase.value(), 3333);
    EXPECT_EQ(FormateDate(lignes[0].AR_Date), "15/01/2026");
    EXPECT_TRUE(all<F_RENSSAL>() == fiches);

    user.command("Salarié suivant");
    EXPECT_THAT(user.rows(), IsEmpty());
    user.command("Salarié précédent");
    EXPECT_EQ(user.rows().size(), 1);
    page(PageSalarie::Salaire);
    EXPECT_THAT(user.text("Salaire mensuel"), Says("000,00"));
}

// His next raise is dated of the last closing, until which the payslips paid his present salary.
TEST_F(EmployeeHistories, AFormerSalaryTypedByHandLeavesItsPlaceToThePresentOne)
{
    open(history(TypeHistorique::Salaire), "0002");
    user.command("Créer");
    EXPECT_EQ(user.text("jusqu'au"), "30/01/2026");
    user.fill("Salaire mensuel", "4500");
    user.fill("jusqu'au", "31/01/2026");
    user.command("Enregistrer");
    EXPECT_THAT(user.boxText(), Says("Garder cette date"));
    user.click("Non");
    user.fill("jusqu'au", "30/01/2026");
    user.command("Enregistrer");
    user.press(Qt::Key_Escape);
    for (const char* salary : {"5000", "5100"}) {
        open(PageSalarie::Salaire, "0002");
        user.fill("Salaire mensuel", salary);
        user.click("Enregistrer");
        user.click("Valider");
    }
    std::vector<std::pair<QString, double>> rows;
    for (const F_HST_SALAIRE& row : all<F_HST_SALAIRE>())
        rows.emplace_back(FormateDate(row.AR_Date), row.AR_SalaireBase.value());
    EXPECT_THAT(rows, UnorderedElementsAre(Pair("30/01/2026", 4500), Pair("31/01/2026", 4900)));
}

TEST_F(EmployeeHistories, HistoryRowsAreAddedBlankAndChained)
{
    user.run([] { HST_ChoisitTypeHistorique(employee("0001"), false); });
    user.click("Ouvrir");
    EXPECT_FALSE(user.shows("Adresse"));
    for (const auto& [date, rue] : {std::pair("30/06/2025", "Rue B"), {"31/12/2024", "Rue A"}}) {
        user.command("Créer");
        EXPECT_EQ(user.focusedLabel(), "jusqu'au");
        EXPECT_EQ(user.text("Adresse"), "");
        user.fill("jusqu'au", date);
        user.fill("Adresse", rue);
        user.command("Enregistrer");
        EXPECT_THAT(user.currentRow(), Says(rue));
    }
    EXPECT_THAT(user.rows(), ElementsAre(Says("Rue A"), Says("01/01/2025|30/06/2025|Rue B")));
    user.selectRow("Rue B");
    EXPECT_EQ(user.text("Adresse"), "Rue B");
    user.command("Supprimer");
    user.click("Supprimer");
    EXPECT_EQ(user.text("Adresse"), "Rue A");
    user.command("Fermer");
    EXPECT_THAT(user.rows(), AllOf(Contains(Says("Commentaires")), Not(Contains(Says("BTP")))));
}

TEST_F(EmployeeHistories, HistoriesCheckTheirPeriodsAndTheirCodes)
{
    open(history(TypeHistorique::Contrat));
    user.command("Créer");
    user.fill("Début", "01/03/2020");
    user.fill("Fin", "01/02/2020");
    expectMessage(913);
    user.fill("Fin", "01/04/2020");
    user.fill("Début", "01/05/2020");
    EXPECT_EQ(user.text("Fin"), "01/05/2020");
    user.command("Annuler");
    user.click("Ne pas enregistrer");
    EXPECT_FALSE(hasHistorique(TypeHistorique::Contrat, "0001"));

    storeContract("SANTE");
    page(history(TypeHistorique::Prevoyance));
    user.command("Créer");
    user.fill("Référence", "X");
    user.command("Enregistrer");
    expectMessage(932);
    user.fill("Contrat", "SANTE");
    user.command("Enregistrer");
    EXPECT_THAT(user.rows(), ElementsAre(Says("SANTE|REF-1")));

    page(PageSalarie::ChangementsSituation);
    for (const bool second : {false, true}) {
        user.command("Créer");
        user.fill("Situation 2", "010");
        user.command("Enregistrer");
        expectMessage(439);
        user.fill("Motif", "902");
        user.command("Enregistrer");
        if (second)
            expectMessage(192);
    }
}

TEST_F(EmployeeHistories, PreviousAndNextStopOnlyOnThoseWhomTheUserMaySee)
{
    for (const auto& [matricule, niveau] : {std::pair("0002", 3), {"0003", 4}}) {
        OnFile salarie(matricule);
        salarie.fiche->FP_Identite_.Confidentialite = Byte(niveau);
        ASSERT_TRUE(saveSalarie(salarie.files()));
    }
    const RightsTable administrator = currentRights();
    const auto restore = qScopeGuard([&] { currentRights() = administrator; });
    currentRights().set(DroitSalarie::Modifier, allRights & ~(1 << 3));
    currentRights().set(DroitSalarie::Historiques, allRights & ~(1 << 4));

    open(history(TypeHistorique::Salaire), "0001");
    user.command("Salarié suivant");
    EXPECT_THAT(user.screen().title(), Says("DA SILVA"));
    user.command("Salarié précédent");
    EXPECT_THAT(user.screen().title(), Says("AUBRY"));

    // His record opens, but not his past.
    open("0003");
    const int record = user.screenNumber();
    page(history(TypeHistorique::Salaire));
    EXPECT_EQ(user.screenNumber(), record);
}

TEST_F(EmployeeHistories, AnEmployeeHasOneWindowWhateverItsPage)
{
    open(history(TypeHistorique::Adresse), "0001");
    const TMyMDIChild* aubry = &user.screen();
    open(history(TypeHistorique::Adresse), "0002");
    const TMyMDIChild* benali = &user.screen();
    user.command("Salarié précédent");
    EXPECT_EQ(&user.screen(), aubry);
    open("0002");
    EXPECT_EQ(&user.screen(), benali);
    EXPECT_THAT(user.screen().title(), Says("BENALI"));
}

TEST_F(EmployeeScenario, TheSampleCompanyHasAPastWhoseRowsShowTitles)
{
    open(history(TypeHistorique::Salaire), "0001");
    EXPECT_THAT(user.rows(),
                ElementsAre(Says("01/09/2004|31/12/2014"), Says("31/12/2021"), Says("|Cadre")));
    page(history(TypeHistorique::Affectation));
    EXPECT_THAT(user.rows(), ElementsAre(Says("|Production|Atelier|")));
}

} // namespace
} // namespace ravo::test
