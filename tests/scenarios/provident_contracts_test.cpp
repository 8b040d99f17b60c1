// The company's provident contracts, and the employees' copies of them.
#include "employee_fixture.h"
#include "support/database/write_faults.h"
#include "support/print/printed_pdf.h"

using namespace testing;

namespace ravo::test {
namespace {

class ProvidentContracts : public EmployeeScenario {
protected:
    ProvidentContracts() { forgetSubFilesAndHistories(); }
};

TEST_F(ProvidentContracts, AContractRemovedThenAddedAgainIsOneAffiliation)
{
    affiliate("0001", storeContract("SANTE"));
    storeContract("DECES");
    open(PageSalarie::Prevoyance);
    const auto add = [this](const QString& code) {
        user.click("Ajouter");
        user.fill("Contrat", code);
    };
    add("SANTE");
    expectMessage(933);
    user.fill("Contrat", "DECES");
    user.click("Valider");
    user.selectRow("SANTE");
    user.click("Retirer");
    user.click("Oui");
    user.click("Sans historique");
    EXPECT_THAT(user.rows(), ElementsAre(Says("DECES")));
    add("SANTE");
    user.fill("Référence", "REF-2");
    user.click("Valider");
    user.command("Enregistrer");
    EXPECT_THAT(references(), ElementsAre("REF-1", "REF-2"));
    EXPECT_THAT(all<F_HST_PREVOYANCE>(), IsEmpty());
}

// One change is put right, once in the same edit and once after it was saved. A second one keeps
// the number of children that it found.
TEST_F(ProvidentContracts, AChangeDatedBackLeavesEachDayTheTermsThatItHad)
{
    affiliate("0001", storeContract("SANTE"));
    open(PageSalarie::Prevoyance);
    const auto change = [this](const QString& field, const QString& value, const QString& until) {
        user.click("Ouvrir");
        user.fill(field, value);
        user.click("Valider");
        user.fill("Anciens termes jusqu'au", until);
        user.click("Valider");
    };
    const auto history = [] {
        QStringList rows;
        for (const F_HST_PREVOYANCE& row : all<F_HST_PREVOYANCE>())
            rows << QString("%1 %2 %3")
                        .arg(FormateDate(row.ACP_Date), row.ACP_Reference.text())
                        .arg(row.ACP_NbEnfantCouvert);
        rows.sort();
        return rows;
    };
    change("Référence", "REF-X", "31/01/2026");
    change("Référence", "REF-Y", "30/01/2026");
    user.command("Enregistrer");
    EXPECT_THAT(history(), ElementsAre("30/01/2026 REF-1 0"));

    open(PageSalarie::Prevoyance);
    change("Référence", "REF-2", "29/01/2026");
    change("Enfants couverts", "3", "31/01/2026");
    change("Référence", "REF-3", "28/01/2026");
    user.command("Enregistrer");
    EXPECT_THAT(history(), ElementsAre("28/01/2026 REF-1 0", "31/01/2026 REF-3 0"));
    EXPECT_THAT(references(), ElementsAre("REF-3"));
}

TEST_F(ProvidentContracts, AMistypedStartThatIsPutRightLeavesTheEndAsItWas)
{
    storeContract("SANTE");
    user.command("Contrats de prévoyance");
    user.command("Modifier");
    for (const char* end : {"", "31/12/2026"}) {
        user.fill("Fin", end);
        for (const char* start : {"01/03/2027", "01/03/2026"})
            user.fill("Début", start);
        EXPECT_EQ(user.text("Fin"), end);
    }
}

TEST_F(ProvidentContracts, AContractChangeReachesItsCopiesWhollyOrNotAtAll)
{
    const F_PREVOYANCE contrat = storeContract("SANTE");
    affiliate("0001", contrat);
    affiliate("0002", contrat, true);
    affiliate("0003", contrat);
    const auto copies = openFile<F_PREVOYANCESALARIE>();
    for (const F_PREVOYANCESALARIE& copie : records(copies, 1)) {
        copies->PS_Population = 1;
        ASSERT_TRUE(written(SMODIFIER(copies))) << copie.SA_Matricule.text().toStdString();
    }
    user.command("Contrats de prévoyance");
    user.command("Supprimer");
    expectMessage(3);
    user.command("Modifier");
    user.fill("Code option", "A");
    user.click("Enregistrer"); // no question

    user.command("Modifier");
    user.fill("Référence", "REF-2");
    {
        const FailingWrite failure(4); // at the second employee
        user.click("Enregistrer");
        user.click("Reporter avec historique");
        ASSERT_TRUE(failure.reached());
    }
    user.takeErrors();
    while (!user.shows("Référence"))
        user.press(Qt::Key_Escape);
    EXPECT_THAT(references(), Each("REF-1"));
    EXPECT_EQ(readContratPrevoyance("SANTE")->CP_Reference, "REF-1");

    user.click("Enregistrer");
    user.click("Reporter avec historique");
    EXPECT_THAT(references(), ElementsAre("REF-2", "REF-1", "REF-2"));
    const auto historiques = all<F_HST_PREVOYANCE>();
    ASSERT_EQ(historiques.size(), 2);
    EXPECT_EQ(historiques[0].ACP_Reference, "REF-1");
    EXPECT_EQ(historiques[0].ACP_Population, 1) << "as he had it";
    EXPECT_EQ(historiques[0].ACP_DateDebut, all<F_RENSSAL>()[0].FP_Societe_.DateDEmbauche);
}

// Killed at each write to the disk, in a copy that shares our reservations.
class ProvidentContractsOnTheEngine : public OnTheEngine, public ProvidentContracts {};

TEST_F(ProvidentContractsOnTheEngine, AKilledPropagationChangesNeitherTheContractNorAnyCopy)
{
    const F_PREVOYANCE contrat = storeContract("SANTE");
    for (const char* matricule : {"0001", "0002", "0003"})
        affiliate(matricule, contrat);
    user.command("Contrats de prévoyance");
    user.command("Modifier");
    user.fill("Référence", "REF-2");
    user.click("Enregistrer");

    const auto propagate = [this] {
        user.click("Reporter avec historique");
        return references() == QStringList(3, "REF-2");
    };
    const auto unchanged = [] {
        EXPECT_EQ(readContratPrevoyance("SANTE")->CP_Reference, "REF-1");
        EXPECT_THAT(references(), Each("REF-1"));
        EXPECT_THAT(all<F_HST_PREVOYANCE>(), IsEmpty());
    };
    EXPECT_GT(killAtEachWrite(propagate, unchanged, Writes::Disk), 3);
    // The last copy of this process gave back the reservation that both held.
    user.click("Ne pas reporter");
    user.takeErrors();
}

TEST_F(ProvidentContracts, AContributionChoosesItsContractInTheCompanysList)
{
    storeContract("SANTE");
    user.command("Rubriques");
    user.selectRow("6200");
    user.command("Modifier");
    user.click("Déclarations");
    user.fill("Contrat de prévoyance", "INCONNU");
    expectMessage(102);
    user.press(Qt::Key_F5);
    EXPECT_EQ(user.screenNumber(), 948);
    user.command("Choisir");
    EXPECT_EQ(user.text("Contrat de prévoyance"), "SANTE");
}

TEST_F(ProvidentContracts, ContractsAreCreatedAndPrintedByNature)
{
    storeContract("RETRAITE", NatureRetraiteSupplementaire);
    user.command("Contrats de prévoyance");
    user.command("Créer");
    user.fill("Code", "SANTE");
    user.fill("Intitulé", "Frais de santé");
    EXPECT_THAT(labels(), Says("Salaire brut")) << "the title of the base proposed";
    user.fill("Début", "01/01/2026");
    user.fill("Fin", "31/12/2025");
    expectMessage(913);
    user.click("Enregistrer");
    EXPECT_THAT(user.currentRow(), Says("Frais de santé"));

    const PrintedPdf pdf;
    user.command("Imprimer");
    user.click("Retraite supplémentaire");
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), AllOf(Holds("SANTE Frais de santé"), Not(Holds("RETRAITE"))));
}

TEST_F(EmployeeScenario, EachRowOfAListHasItsOwnTitles)
{
    user.command("Contrats de prévoyance");
    EXPECT_THAT(user.rows(), ElementsAre(Says("|Mutuelle|"), Says("|Prévoyance|")));
    user.command("Liste des salariés");
    EXPECT_THAT(user.rows(), Contains(Says("MOREAU|Julien|Agence de Nantes|Commerce|Ventes")));
}

} // namespace
} // namespace ravo::test
