#include "parameter_screens.h"

#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/lines/model_lines.h"
#include "core/datamodel/records/F_BMOD.h"
#include "core/datamodel/records/F_CSTBMOD.h"
#include "core/payroll/calculation/model_application.h"
#include "core/payroll/parameters/model_groups.h"
#include "core/session/rights.h"
#include "features/parameters/items/items.h"
#include "features/parameters/models/models.h"
#include "support/database/write_faults.h"

namespace ravo::test {
namespace {

using ::testing::Contains;
using ::testing::Not;

class Models : public ParameterScreens {
protected:
    void open(const QString& modele, const QString& command = "Modifier")
    {
        user.run(BMOD_L_GereModeles);
        user.selectRow(modele);
        user.command(command);
    }

    void save()
    {
        user.command("Enregistrer");
        expectMessage(467, "Oui");
    }

    static std::set<int> storedItems(int code)
    {
        const auto modeles = openFile<F_BMOD>();
        PrepareCleBulletinModele(modeles, code);
        Class_BulletinModele lignes;
        lignes.LireFichier(found(SCHERCHER(modeles, 1)) ? int(modeles->BM_CompteurNumero) : 0);
        return rubriquesDuModele(lignes);
    }
};

TEST_F(Models, AnAddedItemWithItsOwnAmountReachesOnlyTheModelsEmployees)
{
    hirePaid("0001", 4000, ModeleCadre);
    hirePaid("0002", 2000);
    calculateAll();

    open("Non-cadre");
    user.click("Ajouter des rubriques");
    EXPECT_THAT(user.rows(), Not(Contains(Says("Salaire de base"))));
    user.selectRow("Remboursement de frais");
    user.command("Choisir");
    user.selectRow("Remboursement de frais");
    user.click("Modifier la ligne");
    EXPECT_FALSE(user.shows("Nombre"));
    user.fill("Montant", "45");
    user.click("OK");
    save();

    select("0002");
    EXPECT_EQ(fiche().FP_Salaire_.EtaPaie, EtatPaie::ACalculer);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(8100), 45);
    select("0001");
    EXPECT_EQ(fiche().FP_Salaire_.EtaPaie, EtatPaie::Calcule);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(8100), 0);
}

TEST_F(Models, ARemovedItemLeavesThePayslipsUnlessTheSaveFailsOrIsDeclined)
{
    hirePaid("0002", 2000);
    enter(300, Element::MontantSalarial, 100);
    enter(310, Element::MontantSalarial, 50);
    PayrollCompany::save();
    calculateAll();
    const auto removeTheBonus = [&] {
        user.selectRow("Prime mensuelle");
        user.click("Retirer");
    };
    const auto gross = [&] {
        select("0002");
        EXPECT_TRUE(calculate());
        return cumul(Cumul::Brut);
    };

    open("Non-cadre");
    removeTheBonus();
    user.command("Fermer");
    user.click("Ne pas enregistrer");
    EXPECT_EQ(gross(), 2150);

    user.command("Modifier");
    removeTheBonus();
    // Each write of the save fails in turn, until there is none left to fail.
    int failures = 0;
    for (; storedItems(1).contains(300); ++failures) {
        ASSERT_EQ(gross(), 2150);
        user.command("Enregistrer");
        EXPECT_THAT(user.boxText(), Says("Prime mensuelle")) << "he was given 100";
        user.click("Oui");
        {
            const FailingWrite fault(failures + 1);
            expectMessage(467, "Oui");
        }
        user.takeErrors();
        while (user.shows("OK"))
            user.click("OK");
    }
    EXPECT_GT(failures, 3);
    EXPECT_EQ(gross(), 2050);
}

TEST_F(Models, ARemovedItemKeepsItsYearTotalAndAKillChangesNothing)
{
    hirePaid("0002", 2000);
    enter(300, Element::MontantSalarial, 100);
    Get_PBulletinSalarie(files()).LireLigne<F_BNSSAL>(300)->RB_Rub_.Val_Monsal_annee = 700;
    PayrollCompany::save();
    calculateAll();
    const auto gross = [&] {
        select("0002");
        EXPECT_TRUE(calculate());
        return cumul(Cumul::Brut);
    };

    open("Non-cadre");
    user.selectRow("Prime mensuelle");
    user.click("Retirer");
    const auto saved = [&] {
        user.command("Enregistrer");
        user.click("Oui"); // the 100 are lost
        expectMessage(467, "Oui");
        return !storedItems(1).contains(300);
    };
    const auto whollyOneOrTheOther = [&] {
        EXPECT_EQ(gross(), storedItems(1).contains(300) ? 2100 : 2000);
    };
    EXPECT_GT(killAtEachWrite(saved, whollyOneOrTheOther, Writes::Disk), 3);

    EXPECT_EQ(gross(), 2000);
    const F_BNSSAL* kept = Get_PBulletinSalarie(files()).LireLigne<F_BNSSAL>(300);
    ASSERT_TRUE(kept);
    EXPECT_EQ(kept->RB_Rub_.Val_Monsal_annee, 700);
}

TEST_F(Models, WhoOnlyConsultsIsOfferedNoChangeOfLines)
{
    const auto restore = qScopeGuard([] { currentRights() = {}; });
    currentRights().set(13002, noRights);
    currentRights().set(13007, allRights);
    open("Non-cadre");
    const QStringList lines = user.rows();
    EXPECT_FALSE(user.shows("Retirer"));
    user.selectRow("Prime mensuelle");
    user.press(Qt::Key_Delete);
    EXPECT_EQ(user.rows(), lines);
    user.click("Modifier la ligne");
    EXPECT_FALSE(user.enabled("Montant"));
}

TEST_F(Models, ACopyHasItsOwnLinesAndGroupsAndTakesThemAwayWithIt)
{
    const std::set<int> source = storedItems(2);
    const auto defaults = [] { return SFINFO(openFile<F_CSTBMOD>()).used; };
    const int before = defaults();
    create<F_CSTBMOD>([](F_CSTBMOD& defaut) { defaut.CBM_CodeBMod = 2; });
    open("Cadre", "Dupliquer");
    user.fill("Numéro", "1");
    expectMessage(1);
    user.fill("Numéro", "7");
    user.fill("Intitulé", "Direction");
    user.click("Groupes de valeurs");
    user.selectRow("PRESENCE");
    user.click("Retirer");
    user.click("Oui");
    user.command("Enregistrer");

    EXPECT_EQ(storedItems(7), source);
    EXPECT_EQ(groupesDuModele(7).size(), 4U);

    EXPECT_EQ(defaults(), before + 2);
    user.selectRow("Direction");
    user.command("Supprimer");
    user.click("Supprimer");
    EXPECT_EQ(storedItems(2), source);
    EXPECT_EQ(groupesDuModele(7).size(), 0U);
    EXPECT_EQ(defaults(), before + 1);

    hirePaid("0001", 4000, ModeleCadre);
    user.selectRow("Cadre");
    user.command("Supprimer");
    expectMessage(3);
}

TEST_F(Models, AnErasedValueGoesBackToTheItemsAndATypedZeroStands)
{
    open("Non-cadre");
    user.selectRow("Vieillesse plafonnée");
    user.click("Modifier la ligne");
    user.fill("Taux salarial", "0");
    EXPECT_EQ(user.text("Taux salarial").trimmed(), "0");
    for (const char* label : {"Taux salarial", "Taux patronal"}) {
        user.click(label);
        user.press(Qt::Key_A, Qt::ControlModifier);
        user.press(Qt::Key_Backspace);
        user.press(Qt::Key_Tab);
    }
    EXPECT_EQ(user.text("Taux salarial").trimmed(), "TS_VIEIL_P");
    EXPECT_EQ(user.text("Taux patronal").trimmed(), "TP_VIEIL_P");
}

TEST_F(Models, AGivenAmountReplacesTheFormulaUntilItIsErased)
{
    hirePaid("0002", 2000);
    calculateAll();
    open("Non-cadre");
    user.selectRow("Vieillesse plafonnée");
    user.click("Modifier la ligne");
    user.fill("Montant salarial", "12");
    EXPECT_FALSE(user.shows("Taux salarial"));
    user.fill("Montant patronal", "30");
    user.click("Montant patronal");
    user.press(Qt::Key_A, Qt::ControlModifier);
    user.press(Qt::Key_Backspace);
    user.press(Qt::Key_Tab);
    EXPECT_TRUE(user.shows("Taux patronal"));
    user.click("OK");
    save();

    select("0002");
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(2200), 12);
    EXPECT_GT(value(2200, Element::MontantPatronal), 100);
}

TEST_F(Models, EachPrintTakesItsOwnRange)
{
    const PrintedPdf pdf;
    open("Cadre", "Imprimer");
    user.click("Avec leurs rubriques et leurs groupes");
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("100 Salaire de base Gain SAL_BASE"));
    EXPECT_THAT(pdf.text(), Holds("5400 APEC"));

    user.command("Imprimer");
    user.fill("Au code", "1");
    user.click("Avec leurs rubriques et leurs groupes");
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("PRESENCE Présence"));
    EXPECT_THAT(pdf.text(), Not(Holds("APEC")));
}

} // namespace
} // namespace ravo::test
