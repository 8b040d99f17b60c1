// Many payslips at once, and changes of model.
#include "core/database/company/bases.h"
#include "core/datamodel/company/company_opening.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/payroll/calculation/model_application.h"
#include "support/database/sql_server.h"
#include "support/database/write_faults.h"
#include "support/payroll/payroll_fixture.h"

namespace ravo::test {
namespace {

class Batch : public PayrollTest {
protected:
    Batch()
    {
        for (const char* matricule : {"1", "2", "3"})
            hirePaid(matricule, 2650);
    }

    // As stored.
    double netOf(const QString& matricule)
    {
        select(matricule);
        return cumul(Cumul::NetAPayer);
    }

    bool hasLine(const QString& matricule, int rubrique)
    {
        select(matricule);
        return Get_PBulletinSalarie(files()).contains(rubrique);
    }

    // Another workstation holds that employee for as long as the answer lives.
    static constexpr double Net = 2075.78;
};

TEST_F(Batch, AFailureCountsAsZeroAndCostsOnlyThatEmployee)
{
    defineConstant("BOUCLE", ConstanteValeur, [](F_CST& c) {
        c.CT_Constante1 = Operand::ofCode(u"boucle", Operand::Entered);
    });
    defineItem(320, RubriqueBrut, 5);
    const std::pair<Operand, QString> cases[] = {
        {Operand::ofCode(u"BOUCLE", Operand::Entered), "circulaire"},
        {Operand::ofCode(u"INCONNUE", Operand::Entered), "INCONNUE : constante inconnue"},
        {Operand::ofValue(10, Operand::Entered), "Division par zéro"}};
    for (const auto& [nombre, failure] : cases) {
        select("2");
        line(320).operande(Element::Nombre) = nombre;
        enter(320, Element::Base, nombre.isCode() ? 1 : 0);
        save();

        QStringList report;
        lot.imprime = [&](const QString& line) {
            report << line;
            return true;
        };
        const BilanCalcul bilan = calculateAll();
        EXPECT_EQ(bilan.calcules, 3);
        EXPECT_EQ(bilan.avecAnomalies, QStringList{"2"});
        ASSERT_EQ(report.size(), 1);
        EXPECT_TRUE(report[0].contains(failure)) << qPrintable(report[0]);
        EXPECT_EQ(netOf("2"), Net);
        EXPECT_EQ(netOf("3"), Net);
    }
}

TEST_F(Batch, SkipsWhoIsHeldAsleepOrAlreadyCalculated)
{
    select("3");
    fiche().FP_Etab_.MiseEnSommeil = 1;
    save();
    {
        const ChildProcess other = holdElsewhere("1");
        ASSERT_TRUE(other.isReady());
        const BilanCalcul bilan = calculateAll();
        EXPECT_EQ(bilan.calcules, 1);
        EXPECT_EQ(bilan.verrouilles, QStringList{"1"});
    }
    waitForKilledSessions();
    EXPECT_EQ(netOf("1"), 0);
    EXPECT_EQ(calculateAll({.ignorerCalcules = true}).calcules, 1);
    reopen();
    EXPECT_EQ(netOf("1"), Net);
    EXPECT_EQ(netOf("3"), 0);

    setParameters([](F_PAI& pai) { pai.PP_Mois_Ouvert = 0; });
    EXPECT_EQ(calculateAll().calcules, 0);
}

TEST_F(Batch, AFailedWriteLeavesEachEmployeeWholeAndIsReported)
{
    for (const int rank : {1, 2, 30, 70, 130}) {
        const QStringList failed = [&] {
            const FailingWrite fault(rank);
            return calculateAll({.ignorerCalcules = true}).echecs;
        }();
        for (const QString matricule : {"1", "2", "3"}) {
            const double net = netOf(matricule);
            EXPECT_EQ(net, failed.contains(matricule) ? 0 : Net) << rank;
            EXPECT_EQ(fiche().FP_Salaire_.EtaPaie == EtatPaie::Calcule, net == Net);
            EXPECT_EQ(files().add<F_SAL>()->SA_Etat_Paie, fiche().FP_Salaire_.EtaPaie);
        }
        if (rank == 1) {
            EXPECT_EQ(failed, QStringList{"1"});
        }
    }
}

TEST_F(Batch, AsksAQuestionOnceAPayslipAndOutsideAnyTransaction)
{
    defineConstant("PRIME", ConstanteQuestion,
                   [](F_CST& c) { c.CT_Operande1 = int(TypeQuestion::Valeur); });
    changeItem(310, [](F_RUB& r) { r.RU_Elements_.MontantSal = Operand::ofCode(u"PRIME"); });
    select("2");
    enter(430, Element::MontantSalarial, 100); // so that his payslip is calculated many times over
    save();

    int asked = 0;
    ecransDuCalcul().enterValeur = [&](const QString&, DayNumber) {
        bool committed = false;
        Transaction probe;
        probe.afterCommit([&] { committed = true; });
        EXPECT_TRUE(probe.commit() && committed);
        return ++asked;
    };
    EXPECT_EQ(calculateAll().calcules, 3);
    ecransDuCalcul() = {};
    EXPECT_EQ(asked, 3);
    select("3");
    EXPECT_EQ(value(310), 3);
}

TEST_F(Batch, AChangeOfModelKeepsEnteredValuesOwnLinesAndPastAmounts)
{
    select("1");
    ASSERT_TRUE(changeDeModele(files(), ModeleCadre));
    enter(300, Element::MontantSalarial, 50);
    enter(8100, Element::MontantSalarial, 20);
    line(5400).cotisation()->CB_Rub_.Montantsal_.Annee = 7;

    ASSERT_TRUE(changeDeModele(files(), ModeleNonCadre));
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(300), 50);
    EXPECT_EQ(value(8100), 20);
    EXPECT_FALSE(Get_PBulletinSalarie(files()).contains(6100));
    const auto* apec = Get_PBulletinSalarie(files()).LireLigne<F_COTSAL>(5400);
    EXPECT_TRUE(apec && !apec->CB_Rub_.Sal_Active && apec->CB_Rub_.Montantsal_.Annee == 7);
}

TEST_F(Batch, AChangeOfModelGivesItsOwnDefaultsUnlessSomethingWasTyped)
{
    select("1");
    ASSERT_TRUE(calculate());
    const double earned = cumul(Cumul::CongesAcquis);
    EXPECT_GT(earned, 0);
    const auto changeTo = [this](int model) {
        ASSERT_TRUE(changeDeModele(files(), model));
        files().add<F_SAL>()->SA_Bulletin = model;
        ASSERT_TRUE(calculate());
    };
    changeTo(ModeleDirigeant);
    EXPECT_EQ(cumul(Cumul::CongesAcquis), 0);
    changeTo(ModeleNonCadre);
    EXPECT_EQ(cumul(Cumul::CongesAcquis), earned);
    enterCumul(Cumul::CongesAcquis, 1);
    changeTo(ModeleDirigeant);
    EXPECT_EQ(cumul(Cumul::CongesAcquis), 1);
}

TEST_F(Batch, AModelsChangeReachesAllItsEmployeesOrNone)
{
    hirePaid("4", 5000, ModeleCadre);
    calculateAll();
    ASSERT_TRUE(Lire_Mod_0(files(), 1));
    BMOD_X_Free_rub_Mod<F_BNSMOD>(Get_PBulletinModele(files()), 8100)->RM_Rubrique_.ModeActive = 1;
    ASSERT_TRUE(Ecrire_Mod_0(files(), 1));

    select("3");
    line(600);
    save();
    const auto full = Get_PBulletinSalarie(files()).lignes<F_BNSSAL>().size();
    setParameters([&](F_PAI& pai) { pai.PP_MaxiBNSSal = int(full); });
    EXPECT_FALSE(BMOD_PropageModeleAuxSalaries(ModeleNonCadre, {.ajoutees = {8100}}, true));
    EXPECT_TRUE(user.messages.at(0).text().contains("3 DUPONT est plein"));
    EXPECT_FALSE(hasLine("1", 8100));

    ASSERT_TRUE(BMOD_PropageModeleAuxSalaries(ModeleNonCadre, {{8100}, {210}}, true));
    EXPECT_TRUE(hasLine("3", 8100) && !hasLine("3", 210));
    EXPECT_EQ(files().add<F_SAL>()->SA_Etat_Paie, EtatPaie::ACalculer);
    EXPECT_TRUE(!hasLine("4", 8100) && hasLine("4", 210));
    EXPECT_EQ(files().add<F_SAL>()->SA_Etat_Paie, EtatPaie::Calcule);
}

} // namespace
} // namespace ravo::test
