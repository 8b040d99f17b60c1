// One payslip: items, cumuls, loans, comments, the journal, the reverse calculation.
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_AMORTIS.h"
#include "core/datamodel/records/F_HCOM.h"
#include "core/datamodel/records/F_PRET.h"
#include "core/payroll/calculation/item_cumuls.h"
#include "core/payroll/calculation/item_labels.h"
#include "core/payroll/calculation/reverse_calculation.h"
#include "core/payroll/instalments/loan_items.h"
#include "support/payroll/payroll_fixture.h"

namespace ravo::test {
namespace {

using testing::ElementsAre;

class Calculation : public PayrollTest {
protected:
    Calculation() { hirePaid("1", 3000); }

    double net() { return cumul(Cumul::NetAPayer); }

    bool solve(int rubrique, double cible)
    {
        return SUPERCAL_RechercheMontant(owner(), {.dates = datesDePaie(fiche())}, rubrique, cible);
    }

    void keepJournal()
    {
        lot.journal = true;
        lot.imprime = [this](const QString& line) {
            journal << line;
            return true;
        };
    }

    QStringList journal;
};

TEST_F(Calculation, TakesAnOperandFromTheLineThenTheModelThenTheItem)
{
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(2200), 207);

    ASSERT_TRUE(Lire_Mod_0(files(), 1));
    auto* ofModel = Get_PBulletinModele(files()).LireLigne<F_COTMOD>(2200);
    ofModel->CM_Rubrique_.Elt.TauxSalarial = Operand::ofValue(5, Operand::Entered);
    ASSERT_TRUE(BMOD_X_Ecr_rub_Mod(Get_PBulletinModele(files()), *ofModel) &&
                Ecrire_Mod_0(files(), 1));
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(2200), 150);

    enter(2200, Element::TauxSalarial, 1.0004); // rounded to 3 decimals before the formula
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(2200), 30);

    enter(2200, Element::MontantSalarial, 12.345);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(2200), 12.35);
    EXPECT_EQ(value(2200, Element::MontantPatronal), 256.5);
}

TEST_F(Calculation, ATotalSumsItsTypeSinceTheLastTotal)
{
    for (const int code : {350, 360, 950})
        defineItem(code, RubriqueBrut, FormuleTotal);
    defineItem(8651, RubriqueNet, FormuleTotal);
    for (const int code : {350, 360, 950, 8651})
        line(code);
    enter(310, Element::MontantSalarial, 100);
    enter(430, Element::MontantSalarial, 0);
    enter(8500, Element::MontantSalarial, 70);
    enterCumul(100, 1);
    ListeResultat liste;
    ASSERT_TRUE(calculate(&liste));
    EXPECT_EQ(value(350), 3100);
    EXPECT_EQ(value(360), 0);
    EXPECT_EQ(value(950), -19.48);   // an hour of the 154 of January
    EXPECT_EQ(value(8651), 20 - 70); // with the unprinted item 8000
    EXPECT_NEAR(liste.totalGains, 3080.52, 1e-6);
}

TEST_F(Calculation, SkipsItemsThatAreInactiveOrForbiddenOnThisPayslip)
{
    enter(300, Element::MontantSalarial, 10);
    enter(310, Element::MontantSalarial, 200);
    changeItem(300, [](F_RUB& r) { r.RU_activite = 0; });
    changeItem(310, [](F_RUB& r) { r.RU_BulletinsInterdits = 1 << 2; });
    ASSERT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::Brut), 3200);
    ASSERT_TRUE(SUPERCAL_CalculeBulletinSalarie(
        owner(), {.dates = datesDePaie(fiche()), .typeBulletin = 2}));
    EXPECT_EQ(cumul(Cumul::Brut), 3000);
    EXPECT_EQ(fiche().FP_TypeDuBulletin, 2);
}

TEST_F(Calculation, EmployerCumulsComeFromContributionsOnly)
{
    const auto feed = [](F_RUB& r) {
        for (const int numero : {13, 37, 69, 228})
            setSensDuCumul(r, numero, 1);
    };
    changeItem(100, feed);
    changeItem(2200, feed);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(cumul(13), 256.5);
    for (const int numero : {37, 69, 228})
        EXPECT_EQ(cumul(numero), 3207) << numero;
}

TEST_F(Calculation, EvaluatesAFreeCumulAtTheMomentOfItsClass)
{
    ContexteEvaluation contexte(owner());
    for (const auto& [numero, moment] : {std::pair(140, 0), {1000, 0x20}, {10000, 0x40}}) {
        defineConstant(QString("LIBRE%1").arg(numero), ConstanteCumul,
                       [&, n = numero, m = moment](F_CST& c) {
                           c.CT_Operande1 = n;
                           c.CT_Operande2 = m;
                       });
        cumulAModifier(contexte, numero)->VB_.ElementCum = Operand::ofCode(u"SOMME");
    }
    defineConstant("SOMME", ConstanteCalcul, [](F_CST& c) {
        c.CT_Constante1 = Operand::ofCode(u"SAL_BASE");
        c.CT_Operande1 = int(Operateur::Plus);
        c.CT_Constante2 = Operand::ofCode(u"BRUT");
    });
    ASSERT_TRUE(calculate());
    ASSERT_TRUE(calculate());
    EXPECT_EQ(cumul(140), 0);
    EXPECT_EQ(cumul(1000), 3000);
    EXPECT_EQ(cumul(10000), 6000);
}

TEST_F(Calculation, PaysByTheHourOrReportsAContractWithoutHours)
{
    enterCumul(Cumul::HoraireContrat, 0);
    EXPECT_FALSE(calculate());
    EXPECT_EQ(cumul(Cumul::Brut), 0);

    fiche().FP_Salaire_.Type = 1;
    enterCumul(Cumul::SalaireHoraire, 12.5);
    enterCumul(Cumul::HeuresPeriode, 151.67);
    EXPECT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::SalairePeriode), 1895.875);
    EXPECT_EQ(value(100), 1895.88);
}

TEST_F(Calculation, ASimulationStampsTheCopiesOnly)
{
    F_SAL salarie = *files().add<F_SAL>();
    F_RENSSAL copie = fiche();
    lot.simulation = true;
    ASSERT_TRUE(SUPERCAL_CalculeBulletinSalarie(owner(), {.lot = &lot,
                                                          .dates = datesDePaie(copie),
                                                          .copieSalarie = &salarie,
                                                          .copieFiche = &copie}));
    EXPECT_EQ(salarie.SA_Etat_Paie, EtatPaie::Calcule);
    EXPECT_EQ(copie.FP_Salaire_.EtaPaie, EtatPaie::Calcule);
    EXPECT_EQ(files().add<F_SAL>()->SA_Etat_Paie, EtatPaie::ACalculer);
    EXPECT_EQ(fiche().FP_Salaire_.EtaPaie, EtatPaie::ACalculer);
}

TEST_F(Calculation, ShowsAFailureWhenNobodyElseWillReportIt)
{
    enter(310, Element::MontantSalarial, 2e8);
    EXPECT_FALSE(calculate());
    EXPECT_TRUE(lot.erreur && user.messages.empty());
    EXPECT_FALSE(SUPERCAL_CalculeBulletinSalarie(owner(), {.dates = datesDePaie(fiche())}));
    ASSERT_EQ(user.messages.size(), 1u);
    EXPECT_TRUE(user.messages[0].text().contains("rubrique 310"));
}

TEST_F(Calculation, KeepsTheCashRemainderOnlyWhileTheNetStands)
{
    ASSERT_TRUE(calculate());
    fiche().FP_RompuBilletage_.Courant = 0.4;
    ASSERT_TRUE(calculate());
    EXPECT_EQ(fiche().FP_RompuBilletage_.Courant, 0.4);
    enter(310, Element::MontantSalarial, 1);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(fiche().FP_RompuBilletage_.Courant, 0);
}

TEST_F(Calculation, TakesThisMonthsInstalmentsUntilTheLoanIsStopped)
{
    for (const int numero : {1, 2}) {
        create<F_PRET>([&](F_PRET& pret) {
            PrepareClePret(pret, numero, "1", {});
            pret.PR_Pretdebloque = 1;
            pret.RU_RubriqueRembourse = 8600;
        });
        for (const int mois : {0, 1, 2})
            create<F_AMORTIS>([&](F_AMORTIS& e) {
                PrepareCleEcheancePret(e, "1", numero, mois + 1);
                e.AP_DateEcheance = JourDepuisDate(15, mois, 2026);
                e.AP_Annuite = 10 * numero + mois;
                e.AP_FlagagePret = mois == 0 ? EcheanceSoldee : EcheanceDue;
            });
    }
    const auto states = [&] {
        std::vector<int> flags;
        for (const F_AMORTIS& echeance : all<F_AMORTIS>())
            flags.push_back(echeance.AP_FlagagePret);
        return flags;
    };
    for (int run = 0; run < 2; ++run) {
        ASSERT_TRUE(calculate());
        EXPECT_EQ(value(8600), 32);
        EXPECT_THAT(states(), ElementsAre(2, 1, 0, 2, 1, 0));
    }

    const auto prets = openFile<F_PRET>();
    for (F_PRET& pret : records(prets, 1)) {
        pret.PR_Pretarrete = 1;
        ASSERT_TRUE(written(SMODIFIER(prets)));
    }
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(8600), 0);
    EXPECT_THAT(states(), ElementsAre(2, 0, 0, 2, 0, 0));
}

TEST_F(Calculation, ReplacesTheVariablesOfComments)
{
    create<F_HCOM>([&](F_HCOM& c) {
        PrepareCleHistoCommentaire(c, fiche().SA_No_Salarie, 100, DateSansFin, 0, 0);
        c.HM_Commentaire1 = "&smic au &FIN_PERIOD, R & D";
        c.HM_Commentaire2 = "Un plafond bien trop &PLAFOND!";
    });
    ASSERT_TRUE(calculate());
    ASSERT_TRUE(calculate());
    const auto commentaires = all<F_HCOM>();
    ASSERT_EQ(commentaires.size(), 2u);
    EXPECT_EQ(commentaires[1].HM_Commentaire1.text(), QString("12.020 au 260131, R & D"));
    EXPECT_EQ(commentaires[1].HM_Commentaire2.text(), QString("Un plafond bien trop &PLAFOND!"));

    ContexteEvaluation contexte(owner());
    EXPECT_EQ(CALCUL_RemplaceVariablesLibelle(contexte, "Plafond : &PLAFOND", 12),
              QString("Plafond : *"));
}

TEST_F(Calculation, JournalsTheWatchedItemStepByStep)
{
    keepJournal();
    lot.rubriqueSurveillee = 500;
    lot.filtre.set(int(TypeJournal::Rubriques));
    enterCumul(Cumul::CongesPris, 2);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(journal.join('\n').toStdString(), R"(
CALCUL DES RUBRIQUES

500 Absence pour congés payés
    Nombre CP_RETIRE
        CP_PRIS
        = 2,00000 (Résultat de : CP_PRIS )
        -  CP_RET_GAR
            CP_PRIS
            = 2,00000 (Résultat de : CP_PRIS )
            -  CP_RET_TOU
                Si  PAIE_TYPE
                = 1,00000 (Résultat de : PAIE_TYPE )
                =  = 2,00000
                Sinon  CP_PRIS
                = 2,00000 (Résultat de : CP_PRIS )
            = 2,00000 (Résultat de : CP_RET_TOU )
            +  CP_RET_SOM
            = 0,00000 (Résultat de : CP_RET_SOM )
        = 0,00000 (Résultat de : CP_RET_GAR )
    = 2,00000 (Résultat de : CP_RETIRE )
    * Base CP_RET_JR
        Si  CP_RETIRE
            CP_PRIS
            = 2,00000 (Résultat de : CP_PRIS )
            -  CP_RET_GAR
                CP_PRIS
                = 2,00000 (Résultat de : CP_PRIS )
                -  CP_RET_TOU
                    Si  PAIE_TYPE
                    = 1,00000 (Résultat de : PAIE_TYPE )
                    =  = 2,00000
                    Sinon  CP_PRIS
                    = 2,00000 (Résultat de : CP_PRIS )
                = 2,00000 (Résultat de : CP_RET_TOU )
                +  CP_RET_SOM
                = 0,00000 (Résultat de : CP_RET_SOM )
            = 0,00000 (Résultat de : CP_RET_GAR )
        = 2,00000 (Résultat de : CP_RETIRE )
        <  = 0,00000
        Sinon  CP_RET_TAU
            Si  CP_RET_ECA
            = 0,00000 (Résultat de : CP_RET_ECA )
            =  = 0,00000
            Alors  CP_RET_TJR
                Si  CP_SORTI
                    DEPART
                    = 0,00000 (Résultat de : DEPART )
                    = 1,00000
                    = 0,00000
                = 0,00000 (Résultat de : CP_SORTI )
                =  = 0,00000
                Alors  TAUX_JOUR
                    PRIME_FIXE
                        Si  PRIME_BASE
                        = 0,00000 (Résultat de : PRIME_BASE )
                        =  = 0,00000
                        Alors  PRIME_MOIS
                        = 0,00000 (Résultat de : PRIME_MOIS )
                    = 0,00000 (Résultat de : PRIME_FIXE )
                    /  JOURSMOIS
                        = 26,00000
                    = 26,00000 (Résultat de : JOURSMOIS )
                    +  SAL_JOUR
                        SAL_CONTRA
                            Si  PAIE_TYPE
                            = 1,00000 (Résultat de : PAIE_TYPE )
                            =  = 2,00000
                            Sinon  SAL_MENS
                            = 3000,00000 (Résultat de : SAL_MENS )
                        = 3000,00000 (Résultat de : SAL_CONTRA )
                        /  JOURSMOIS
                            = 26,00000
                        = 26,00000 (Résultat de : JOURSMOIS )
                    = 115,38462 (Résultat de : SAL_JOUR )
                = 115,38462 (Résultat de : TAUX_JOUR )
            = 115,38462 (Résultat de : CP_RET_TJR )
        = 115,38462 (Résultat de : CP_RET_TAU )
    = 115,38462 (Résultat de : CP_RET_JR )
= 230,77)");

    journal.clear();
    lot.rubriqueSurveillee = 5400;
    ASSERT_TRUE(calculate());
    EXPECT_EQ(journal.last(), QString("5400 APEC : rubrique absente du bulletin"));
}

TEST_F(Calculation, JournalsAWatchedConstantWhereverItIsUsed)
{
    keepJournal();
    lot.constanteSurveillee = "TP_CSA";
    lot.filtre.set(int(TypeJournal::ConstanteSurveillee));
    ASSERT_TRUE(calculate());
    EXPECT_EQ(journal, QStringList({"    TP_CSA", "        = 0,30000",
                                    "    = 0,30000 (Résultat de : TP_CSA )"}));

    // With the net guaranteed there are two passes, and the trials between them say nothing.
    journal.clear();
    enter(430, Element::MontantSalarial, 400);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(journal.count("    TP_CSA"), 2);
}

TEST_F(Calculation, ReverseCalculationHitsEveryNetOfASweep)
{
    const BSEL_D_ChargeConstantesLocales plan(owner());
    // Below the salary, cent by cent, and across the ceiling, where the CET makes the net dip.
    for (const auto& [first, step] : {std::pair(150000, 1), {314000, 37}}) {
        for (int cents = first; cents < first + 30 * step; cents += step) {
            ASSERT_TRUE(solve(310, cents / 100.0)) << cents;
            ASSERT_TRUE(calculate());
            ASSERT_EQ(net(), cents / 100.0);
        }
    }
    ASSERT_TRUE(solve(400, 2000)); // a deduction
    EXPECT_EQ(net(), 2000);
    EXPECT_TRUE(user.messages.empty());
}

TEST_F(Calculation, AnItemThatCannotMoveTheNetGetsItsLineBack)
{
    enter(600, Element::MontantSalarial, 40);
    changeItem(600, [](F_RUB& r) { r.RU_AAjouter = {}; });
    ASSERT_TRUE(calculate());
    const F_BNSSAL before = *Get_PBulletinSalarie(files()).LireLigne<F_BNSSAL>(600);
    const double netBefore = net();

    EXPECT_FALSE(solve(600, 5000));
    ASSERT_THAT(user.messageNumbers(), ElementsAre(MessageCalculEnvers::NetInaccessible));
    EXPECT_EQ(user.messages[0].box, Boite::Information);
    EXPECT_TRUE(*Get_PBulletinSalarie(files()).LireLigne<F_BNSSAL>(600) == before);
    EXPECT_EQ(net(), netBefore);
    EXPECT_EQ(choixCalculEnvers(Get_PBulletinSalarie(files()), 0)->rubrique, 310);
}

TEST_F(Calculation, ReverseCalculationAllowsForTheGuarantee)
{
    enter(430, Element::MontantSalarial, 600);
    enter(8200, Element::MontantSalarial, 559.80);
    ASSERT_TRUE(calculate());
    ASSERT_TRUE(solve(310, 4500));
    ASSERT_TRUE(calculate());
    EXPECT_EQ(net(), 4500);

    // The guarantee would undo this one, and cannot follow the next.
    EXPECT_FALSE(solve(430, 4000));
    changeItem(900, [](F_RUB& r) { r.RU_AAjouter = {}; });
    const double bonus = value(310);
    EXPECT_FALSE(solve(310, 5000));
    EXPECT_EQ(value(310), bonus);
    EXPECT_EQ(value(430), 600);
}

TEST_F(Calculation, GuaranteesTheNetAgainstExcludedItems)
{
    ASSERT_TRUE(calculate());
    const double usual = net();
    enter(430, Element::MontantSalarial, 400);
    enter(8200, Element::MontantSalarial, 373.20);
    ASSERT_TRUE(calculate());
    const double adjustment = value(900);
    EXPECT_LT(adjustment, -50);
    EXPECT_EQ(net(), usual);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(900), adjustment);

    // Creditors take their part of the net that is kept, and the employer doesn't pay it.
    enter(8560, Element::MontantSalarial, 5000);
    EXPECT_EQ(calculate().anomalies.size(), 1);
    EXPECT_EQ(value(900), adjustment);
    EXPECT_NEAR(net(), usual - value(8560), 0.001);
    enter(8560, Element::MontantSalarial, 0);

    // The fund pays the employee himself: his employer must not.
    enter(8510, Element::MontantSalarial, 373.20);
    ASSERT_TRUE(calculate());
    EXPECT_NEAR(net(), usual - 373.20, 0.001);
    EXPECT_EQ(value(900), adjustment);
    enter(8510, Element::MontantSalarial, 0);

    enter(430, Element::MontantSalarial, 0);
    enter(8200, Element::MontantSalarial, 0);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(900), 0);

    enter(430, Element::MontantSalarial, 400);
    changeItem(900, [](F_RUB& r) { r.RU_AAjouter = {}; });
    EXPECT_FALSE(calculate());
    EXPECT_TRUE(lot.erreur && user.messages.empty());
    EXPECT_EQ(value(430), 400);
}

} // namespace
} // namespace ravo::test
