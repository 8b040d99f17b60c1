#include "database/company/bases.h"
#include "datamodel/employee/payroll_state.h"
#include "datamodel/lines/model_lines.h"
#include "datamodel/records/F_BMOD.h"
#include "datamodel/records/F_CSTBMOD.h"
#include "datamodel/records/F_REPONSE.h"
#include "payroll/calculation/model_application.h"
#include "screens/payroll-parameters/items/items.h"
#include "screens/payroll-parameters/models/model_groups.h"
#include "screens/payroll-parameters/models/models.h"
#include "screens/payroll-parameters/questions/questions.h"
#include "support/database/write_faults.h"
#include "support/payroll/payroll_fixture.h"
#include "support/print/printed_pdf.h"
#include "support/ui/scenario.h"

namespace ravo::test {
namespace {

using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::Not;
using ::testing::Pair;

class ParameterScreens : public ::testing::Test, public PayrollCompany {
protected:
    void expectMessage(int number, const QString& answer = "OK")
    {
        ASSERT_FALSE(user.messages().empty());
        EXPECT_EQ(user.messages().back(), number);
        user.click(answer);
    }

    Scenario user;
};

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
    const auto gross = [&] {
        select("0002");
        EXPECT_TRUE(calculate());
        return cumul(Cumul::Brut);
    };

    open("Non-cadre");
    user.selectRow("Prime mensuelle");
    user.click("Retirer");
    const auto saved = [&] {
        save();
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

TEST_F(Models, ACopyHasItsOwnLinesAndGroupsAndTakesThemAwayWithIt)
{
    const std::set<int> source = storedItems(2);
    open("Cadre", "Dupliquer");
    user.fill("Numéro", "1");
    expectMessage(1);
    user.fill("Numéro", "7");
    user.fill("Intitulé", "Dirigeant");
    user.click("Groupes de valeurs");
    user.selectRow("PRESENCE");
    user.click("Retirer");
    user.click("Oui");
    user.command("Enregistrer");

    EXPECT_EQ(storedItems(7), source);
    EXPECT_EQ(groupesDuModele(7).size(), 4U);

    create<F_CSTBMOD>([](F_CSTBMOD& defaut) { defaut.CBM_CodeBMod = 7; });
    user.selectRow("Dirigeant");
    user.command("Supprimer");
    user.click("Supprimer");
    EXPECT_EQ(storedItems(2), source);
    EXPECT_EQ(groupesDuModele(7).size() + SFINFO(openFile<F_CSTBMOD>()).used, 0U);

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
    EXPECT_EQ(user.text("Taux salarial").trimmed(), "0,000");
    for (const char* label : {"Taux salarial", "Taux patronal"}) {
        user.click(label);
        user.press(Qt::Key_A, Qt::ControlModifier);
        user.press(Qt::Key_Backspace);
        user.press(Qt::Key_Tab);
    }
    EXPECT_EQ(user.text("Taux salarial").trimmed(), "TS_VIEIL_P");
    EXPECT_EQ(user.text("Taux patronal").trimmed(), "TP_VIEIL_P");
}

TEST_F(Models, EachPrintTakesItsOwnRange)
{
    const PrintedPdf pdf;
    open("Cadre", "Imprimer");
    user.click("Avec leurs rubriques et leurs groupes");
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("100 Salaire de base SAL_BASE"));
    EXPECT_THAT(pdf.text(), Holds("5400 APEC"));

    user.command("Imprimer");
    user.fill("Au code", "1");
    user.click("Avec leurs rubriques et leurs groupes");
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("PRESENCE Présence"));
    EXPECT_THAT(pdf.text(), Not(Holds("APEC")));
}

class Questions : public ParameterScreens {
protected:
    void start(const QString& code, const QString& nature, const QString& type)
    {
        if (user.screenNumber() == 0)
            user.run(QUEST_L_GereQuestions);
        user.command("Créer");
        user.fill("Code", code);
        user.fill("Question", "Question " + code);
        user.choose("Nature", nature);
        user.choose("Type de réponse", type);
    }

    static F_QUESTION stored(const QString& code)
    {
        const auto questions = openFile<F_QUESTION>();
        PrepareCleQuestion(questions, code);
        EXPECT_TRUE(found(SCHERCHER(questions, 2)));
        return *questions;
    }
};

TEST_F(Questions, ChoicesAreSavedPrintedAndDeletedWithTheirQuestionAndItsAnswers)
{
    start("TRANSPORT", "Société", "Choix");
    user.click("Choix proposés");
    user.press(Qt::Key_Home, Qt::ControlModifier);
    user.press(Qt::Key_Right);
    for (const char* choice : {"Voiture", "Train"}) {
        user.type(choice);
        user.press(Qt::Key_Return);
    }
    user.command("Enregistrer");
    EXPECT_THAT(choixDeLaQuestion("TRANSPORT"), ElementsAre(Pair(0, "Voiture"), Pair(1, "Train")));

    create<F_REPONSE>([](F_REPONSE& reponse) {
        PrepareCleReponse(reponse, "", "TRANSPORT");
        reponse.REP_REPONSE = 1;
    });
    const PrintedPdf pdf;
    user.command("Imprimer");
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("0 Voiture"));
    user.run([] { QUEST_E_ImprimeReponses(NatureQuestion::Societe, nullptr); });
    user.click("Imprimer");
    EXPECT_THAT(pdf.text(), Holds("Question TRANSPORT Train"));

    user.command("Supprimer");
    user.click("Supprimer");
    EXPECT_TRUE(choixDeLaQuestion("TRANSPORT").empty());
    EXPECT_EQ(SFINFO(openFile<F_REPONSE>()).used, 0);
}

TEST_F(Questions, AnAnswerFeedsAnItemOrAConstantOfTheRightKind)
{
    registerItems();
    start("PRIME", "Bulletin", "Valeur");
    user.fill("Rubrique", "310");
    EXPECT_FALSE(user.enabled("Constante"));
    user.command("Enregistrer");
    EXPECT_EQ(stored("PRIME").QUEST_Entite, "310");
    EXPECT_EQ(stored("PRIME").QUEST_ELEM, int(Element::MontantSalarial));

    start("TAUX", "Société", "Valeur");
    user.fill("Constante", "BRUT");
    EXPECT_EQ(user.focusedLabel(), "Constante");
    user.fill("Constante", "TP_AT");
    user.command("Enregistrer");
    EXPECT_EQ(stored("TAUX").QUEST_Entite, "TP_AT");

    defineConstant("REPONSE", ConstanteReponse,
                   [](F_CST& c) { c.CT_Constante1 = Operand::ofCode(u"TAUX"); });
    user.selectRow("TAUX");
    user.command("Supprimer");
    expectMessage(3);
}

} // namespace
} // namespace ravo::test
