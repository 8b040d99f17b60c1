// The schedule of a loan, and what decisions do to it and to the payslips.
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/instalments/debt.h"
#include "core/payroll/instalments/loan_items.h"
#include "core/payroll/loans/decisions.h"
#include "core/payroll/loans/loan_entry.h"
#include "core/payroll/loans/loan_reports.h"
#include "core/payroll/payslips/closed_payslips.h"
#include "core/runtime/amounts.h"
#include "core/session/rights.h"
#include "support/database/sql_server.h"
#include "support/database/write_faults.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

namespace ravo::test {
namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;

MATCHER_P(Says, text, "")
{
    return arg.contains(text);
}

constexpr int remboursement = 8600;

DayNumber date(int jour, int mois, int annee = 2026)
{
    return JourDepuisDate(jour, mois, annee);
}

class Loans : public MonthTest {
protected:
    Loans()
    {
        hirePaid("0001", 4000);
        hirePaid("0002", 4000);
    }

    // 3,000 at 3 % over a year, from 28 February on.
    F_PRET lend(const QString& matricule, const std::function<void(F_PRET&)>& adjust = {})
    {
        F_PRET pret;
        pret.SA_Matricule = matricule;
        pret.PR_MontantPret = 3000;
        pret.PR_TauxInteret = 3;
        pret.PR_NbreEcheance = 12;
        pret.PR_DatePremierEcheance = date(28, 2);
        pret.RU_RubriqueRembourse = remboursement;
        if (adjust)
            adjust(pret);
        if (pret.PR_MontantEcheance == 0)
            proposeMontantEcheance(pret);
        EXPECT_TRUE(createPret(pret));
        return pret;
    }

    QStringList decide(const std::vector<int>& prets, DecisionPret decision,
                       const std::function<void(DemandeDecision&)>& fill = {}, bool groupee = false)
    {
        DemandeDecision demande{.decision = decision, .groupee = groupee};
        demande.effet = date(28, 2);
        if (fill)
            fill(demande);
        return decidePrets(prets, demande);
    }

    F_PRET stored(int numero)
    {
        const auto prets = openFile<F_PRET>();
        PrepareClePretNumero(*prets, numero);
        EXPECT_TRUE(found(SCHERCHER(prets, 1)));
        return *prets;
    }
    static std::vector<F_AMORTIS> schedule(int numero)
    {
        return echeancesDe(openFile<F_AMORTIS>(), numero);
    }
    static std::vector<QString> dates(int numero)
    {
        std::vector<QString> shown;
        for (const F_AMORTIS& e : schedule(numero))
            shown.push_back(FormateDate(e.AP_DateEcheance));
        return shown;
    }
};

TEST_F(Loans, TheScheduleRepaysTheCapitalToTheCent)
{
    const std::vector<F_AMORTIS> echeances = schedule(lend("0001").PR_NoPret);
    ASSERT_EQ(echeances.size(), 12u);
    double capital = 0;
    for (const F_AMORTIS& e : echeances) {
        EXPECT_EQ(e.AP_Annuite, e.AP_NoEcheance == 12 ? 254.10 : 254.08);
        capital += e.AP_CapitalAmorti;
    }
    EXPECT_EQ(echeances[0].AP_MontantDesInterets, 7.5);
    EXPECT_NEAR(echeances[11].AP_EcartArrondiSurEcheance, 0.02, 1e-9);
    EXPECT_NEAR(capital, 3000, 1e-9);

    // Without interest, with VAT, quarterly, and with a typed instalment.
    const struct {
        double taux, tva;
        int periodicite;
        double saisie;
        double premiere, derniere;
    } cases[] = {{0, 0, Mensuelle, 0, 250, 250},
                 {12, 20, Mensuelle, 0, 269.93, 269.87},
                 {3, 0, Trimestrielle, 0, 262.35, 262.40},
                 {3, 0, Mensuelle, 260, 260, 188.01}};
    for (const auto& c : cases) {
        const auto lent = schedule(lend("0001", [&](F_PRET& pret) {
                                       pret.PR_TauxInteret = c.taux;
                                       pret.PR_TauxTva = c.tva;
                                       pret.PR_PeriodiciteEcheance = Byte(c.periodicite);
                                       pret.PR_MontantEcheance = c.saisie;
                                   }).PR_NoPret);
        EXPECT_EQ(lent.front().AP_Annuite, c.premiere);
        EXPECT_EQ(lent.back().AP_Annuite, c.derniere);
        EXPECT_EQ(lent.back().AP_CapitalAmorti, lent.back().AP_MontantCapitalDu);
    }

    // An instalment that leaves a debt, or repays before the end, is no schedule.
    F_PRET pret = lend("0001");
    for (const double montant : {7.5, 300.0}) {
        pret.PR_MontantEcheance = montant;
        EXPECT_THAT(computeEcheancier(pret), IsEmpty()) << montant;
    }
}

TEST_F(Loans, TheAmountOfTheInstalmentsGivesTheirNumber)
{
    const struct {
        double montant, taux, echeance;
        int periodicite, nombre, duree;
    } cases[] = {{1000, 0, 100, Mensuelle, 10, 10},    {950, 0, 100, Mensuelle, 10, 10},
                 {1000, 0, 333.33, Mensuelle, 3, 3},   {3000, 3, 254.08, Mensuelle, 12, 12},
                 {1200, 0, 300, Trimestrielle, 4, 12}, {3000, 3, 7.5, Mensuelle, 0, 0}};
    for (const auto& c : cases) {
        F_PRET pret;
        pret.PR_MontantPret = c.montant;
        pret.PR_TauxInteret = c.taux;
        pret.PR_PeriodiciteEcheance = Byte(c.periodicite);
        pret.PR_MontantEcheance = c.echeance;
        pret.PR_DatePremierEcheance = date(31, 1);
        compteSelonMontantEcheance(pret);
        EXPECT_EQ(pret.PR_NbreEcheance, c.nombre) << c.montant << " " << c.echeance;
        EXPECT_EQ(pret.PR_DureePret, c.duree) << c.montant << " " << c.echeance;
        EXPECT_EQ(computeEcheancier(pret).size(), std::size_t(c.nombre));
    }
}

TEST_F(Loans, AnInstalmentKeepsItsDayOfTheMonth)
{
    EXPECT_EQ(PRET_L_DecaleDateEcheance(date(31, 1), 6), date(31, 7));
    EXPECT_EQ(PRET_L_DecaleDateEcheance(date(28, 2), 1), date(31, 3));
    EXPECT_EQ(PRET_L_DecaleDateEcheance(date(30, 1), 1), date(28, 2));
    EXPECT_EQ(PRET_L_DecaleDateEcheance(date(15, 7), -6), date(15, 1));
}

TEST_F(Loans, TheTypeProposesVatAndTheStepAndScaleTheRest)
{
    const auto code = [&](int type, const char* nom, const std::function<void(F_TABGRH&)>& fill) {
        create<F_TABGRH>([&](F_TABGRH& table) {
            TABGRH_PrepareCle(table, Byte(type), nom);
            fill(table);
        });
    };
    using namespace TypeTableGRH;
    code(TypeDePret, "AUTO", [](F_TABGRH& t) {
        t.TG_.TauxTVA = 20;
        t.TG_.Paliers = t.TG_.UtilBaremes = 1;
    });
    code(Palier, "P1", [](F_TABGRH& t) { t.TG_.MontantSupPal = 1000, t.TG_.TauxHT = 1; });
    code(Palier, "P2", [](F_TABGRH& t) { t.TG_.MontantInfPal = 1000.01, t.TG_.TauxHT = 2; });
    code(Bareme, "COURT", [](F_TABGRH& t) { t.TG_.DureeMois = 12; });
    F_PRET pret;
    pret.TG_TypeDePret = "AUTO";
    pret.PR_MontantPret = 5000;
    pret.PR_PeriodiciteEcheance = Trimestrielle;
    proposeSelonType(pret, *files().add<F_SAL>());
    EXPECT_EQ(pret.PR_TauxTva, 20);
    EXPECT_EQ(pret.PR_TauxInteret, 2);
    EXPECT_EQ(pret.PR_NbreEcheance, 4);

    // One without steps has not the rate of the other's, but a typed one.
    code(TypeDePret, "LIBRE", [](F_TABGRH&) {});
    pret.TG_TypeDePret = "LIBRE";
    for (const double taux : {2., 3.5}) {
        pret.PR_TauxInteret = taux;
        proposeSelonType(pret, *files().add<F_SAL>(), 2);
        EXPECT_EQ(pret.PR_TauxInteret, taux == 2 ? 0 : taux);
    }
}

TEST_F(Loans, TheReportsOfAPeriodAddItsMonthsUp)
{
    lend("0001");
    lend("0002", [](F_PRET& pret) { pret.PR_PeriodiciteEcheance = Trimestrielle; });
    const int repaid = lend("0001").PR_NoPret;
    decide({repaid}, DecisionPret::Deblocage);
    EXPECT_THAT(decide({repaid}, DecisionPret::RemboursementTotal), IsEmpty());
    for (const EtatPrets etat :
         {EtatPrets::Preteurs, EtatPrets::Salaries, EtatPrets::Endettement, EtatPrets::Echeances}) {
        const auto dueFrom = [&](DayNumber debut, DayNumber fin) {
            const LignesEtatPrets lignes = computeEtatPrets({.etat = etat, .dates = {debut, fin}});
            return lignes.lignes.back().montants[MontantEcheances];
        };
        const double quarter = dueFrom(date(1, 2), date(30, 4));
        EXPECT_GT(quarter, 3 * 250);
        EXPECT_LT(quarter, 7 * 250) << "the loan that was repaid asks for nothing";
        EXPECT_NEAR(quarter,
                    dueFrom(date(1, 2), date(28, 2)) + dueFrom(date(1, 3), date(31, 3)) +
                        dueFrom(date(1, 4), date(30, 4)),
                    0.001);
    }
}

TEST_F(Loans, HisLastPayslipNamesWhatIsLeft)
{
    for (const char* matricule : {"0001", "0002"})
        decide({lend(matricule).PR_NoPret}, DecisionPret::Deblocage);
    runMonths(1);
    select("0002");
    fiche().FP_Societe_.DateDepart = date(28, 2);
    save();
    EXPECT_EQ(calculateAll().avecAnomalies, QStringList{"0002"});
    // 3,000 less what the first instalment repays
    EXPECT_THAT(lot.anomalies, ElementsAre(Says("2 753,42")));
    const auto repays = [this](double montant) {
        select("0002");
        enter(310, Element::MontantSalarial, 80000); // a tenth of it may be withheld
        enter(8600, Element::MontantSalarial, montant);
        save();
        calculateAll();
        return lot.anomalies;
    };
    EXPECT_THAT(repays(3007.50), IsEmpty());
    EXPECT_THAT(repays(3107.50), ElementsAre(Says("dépasse de 100,00")));
}

TEST_F(Loans, ALeaverStillOwesWhatHisLastPayslipMayNotWithhold)
{
    const int numero = lend("0002", [](F_PRET& pret) {
                           pret.PR_TauxInteret = 0;
                           pret.PR_DatePremierEcheance = date(31, 1);
                       }).PR_NoPret;
    decide({numero}, DecisionPret::Deblocage, [](auto& d) { d.effet = date(15, 1); });
    select("0002");
    enterCumul(Cumul::SalaireMensuel, 500);
    fiche().FP_Societe_.DateDepart = date(31, 1);
    save();
    calculateAll();
    select("0002");
    const double owed = 3000 - value(remboursement);
    EXPECT_GT(owed, 2750);
    EXPECT_THAT(lot.anomalies, testing::Contains(Says(formatAmount(owed))));
    calculateAndPrint();
    ASSERT_TRUE(closeMois().moisCloture);
    EXPECT_EQ(situationDuPret(stored(numero), schedule(numero)).due, owed);
}

TEST_F(Loans, ThatOfALeaverGoesOnOnceHeIsBack)
{
    constexpr double repaid = 400;
    const int numero = lend("0002", [](F_PRET& pret) { pret.PR_TauxInteret = 0; }).PR_NoPret;
    decide({numero}, DecisionPret::Deblocage);
    runMonths(1);
    leavesOn(date(28, 2))("0002");
    typed(remboursement, Element::MontantSalarial, repaid)("0002");
    runMonths(1);
    EXPECT_TRUE(stored(numero).PR_Pretarrete);

    // He stays after all.
    leavesOn(0)("0002");
    calculateAll();
    const auto givesHisLeaveBack = Says("Son départ du 28/02/2026 a changé");
    EXPECT_THAT(lot.anomalies, ElementsAre(givesHisLeaveBack, Says(formatAmount(3000 - repaid))));
    const auto resume = [&](DayNumber premiere) {
        return decide({numero}, DecisionPret::Reprise,
                      [=](DemandeDecision& d) { d.premiere = premiere; });
    };
    EXPECT_THAT(resume(date(28, 2)), ElementsAre(Says("précède le mois de paie")));
    EXPECT_THAT(resume(0), IsEmpty());
    EXPECT_THAT(resume(0), ElementsAre(Says("n'est pas arrêté")));
    calculateAll();
    EXPECT_THAT(lot.anomalies, ElementsAre(givesHisLeaveBack));
    select("0002");
    EXPECT_GT(value(remboursement), 0);
    double due = 0;
    for (const F_AMORTIS& e : situationDuPret(stored(numero), schedule(numero)).restantes)
        due += e.AP_Annuite;
    EXPECT_NEAR(due, 3000 - repaid, 1e-9);
    runMonths(12);
    EXPECT_TRUE(stored(numero).PR_Pretsolde);
    EXPECT_EQ(situationDuPret(stored(numero), schedule(numero)).due, 0);
}

TEST_F(Loans, OneThatIsReleasedLateIsRepaidFromTheFirstMonthThatCanWithholdIt)
{
    const int numero = lend("0001", [](F_PRET& pret) {
                           pret.PR_DatePremierEcheance = date(30, 11, 2025);
                       }).PR_NoPret;
    const auto release = [&](DayNumber premiere) {
        return decide({numero}, DecisionPret::Deblocage, [=](DemandeDecision& d) {
            d.effet = date(15, 1);
            d.premiere = premiere;
        });
    };
    EXPECT_THAT(release(0), ElementsAre(Says("précède le mois de paie")));
    select("0001");
    const DayNumber premiere = premiereEcheanceProposee(stored(numero), files().add<F_SAL>());
    EXPECT_THAT(release(premiere), IsEmpty());
    EXPECT_EQ(dates(numero).front(), "31/01/2026");
    EXPECT_EQ(dates(numero).back(), "31/12/2026");
    calculateAll();
    select("0001");
    EXPECT_EQ(value(remboursement), schedule(numero)[0].AP_Annuite);
}

TEST_F(Loans, ThePayslipTakesEachInstalmentOnceAndTheLastOneEndsTheLoan)
{
    const int numero = lend("0001", [](F_PRET& pret) {
                           pret.PR_MontantPret = 500;
                           pret.PR_NbreEcheance = 2;
                       }).PR_NoPret;
    EXPECT_THAT(decide({numero}, DecisionPret::Deblocage), IsEmpty());
    runMonths(1);
    select("0001");
    for (int run = 0; run < 2; ++run) {
        ASSERT_TRUE(calculate());
        EXPECT_EQ(value(remboursement), schedule(numero)[0].AP_Annuite);
    }
    runMonths(1);
    EXPECT_EQ(schedule(numero)[0].AP_FlagagePret, EcheanceSoldee);
    EXPECT_FALSE(stored(numero).PR_Pretsolde);
    runMonths(1);
    EXPECT_TRUE(stored(numero).PR_Pretsolde);
    EXPECT_FALSE(situationDuPret(stored(numero), schedule(numero)).prochaine);

    // What is taken off a closed payslip is due again, until it is put back.
    select("0001");
    DonneesDePaie donnees;
    SalarieEnPaie salarie(owner(), donnees);
    const F_HAFF last = bulletinsClotures(donnees, salarie.salarie->SA_No_Salarie).back();
    const auto lines = lignesDuBulletin(donnees, last);
    LigneCloturee line = *std::ranges::find(lines, remboursement, &LigneCloturee::code);
    double& withheld = line.valeurs[int(Element::MontantSalarial)];
    const double instalment = std::exchange(withheld, 0);
    EXPECT_FALSE(corrigeHistorique(salarie, {line}));
    EXPECT_NEAR(situationDuPret(stored(numero), schedule(numero)).due,
                schedule(numero)[1].AP_CapitalAmorti, 0.001);
    withheld = instalment;
    EXPECT_FALSE(corrigeHistorique(salarie, {line}));
    EXPECT_TRUE(stored(numero).PR_Pretsolde);
    EXPECT_EQ(situationDuPret(stored(numero), schedule(numero)).due, 0);
}

// He is dormant for a month, or has left: the next payslips go on with the next instalments.
TEST_F(Loans, AnInstalmentThatNoPayslipTookStaysDue)
{
    const int numero = lend("0001", [](F_PRET& pret) {
                           pret.PR_MontantPret = 400;
                           pret.PR_TauxInteret = 0;
                           pret.PR_NbreEcheance = 4;
                           pret.PR_DatePremierEcheance = date(31, 1);
                       }).PR_NoPret;
    decide({numero}, DecisionPret::Deblocage, [](auto& d) { d.effet = date(15, 1); });
    const auto sleeps = [this](bool dormant) {
        select("0001");
        fiche().FP_Etab_.MiseEnSommeil = dormant;
        ASSERT_TRUE(saveSalarie(files()));
    };
    runMonths(1);
    sleeps(true);
    calculateAndPrint();
    EXPECT_THAT(closeMois().echeancesManquees, ElementsAre(Says("100,00 non retenus")));
    ASSERT_TRUE(openNextMonth());
    sleeps(false);
    EXPECT_EQ(situationDuPret(stored(numero), schedule(numero)).due, 300);
    runMonths(1);
    EXPECT_EQ(situationDuPret(stored(numero), schedule(numero)).due, 200);

    // Postponed, it is withheld from this month on, and the last one makes way for it.
    EXPECT_THAT(decide({numero}, DecisionPret::Report, [](auto& d) { d.nombre = 1; }), IsEmpty());
    EXPECT_THAT(dates(numero), ElementsAre("31/01/2026", "30/04/2026", "31/03/2026", "31/05/2026"));
    runMonths(1);
    EXPECT_FALSE(stored(numero).PR_Pretsolde);
    runMonths(1);
    EXPECT_TRUE(stored(numero).PR_Pretsolde);
}

// Whatever happens in February to 400 lent until April.
TEST_F(Loans, WhatWasLentIsRepaidOrStillDueAtEachStep)
{
    const auto stop = [this](int numero) {
        EXPECT_THAT(decide({numero}, DecisionPret::Arret,
                           [](auto& d) {
                               d.motif = "DEPART";
                               d.effet = date(31, 12);
                           }),
                    IsEmpty());
    };
    const auto repay = [this](int numero) {
        EXPECT_THAT(
            decide({numero}, DecisionPret::RemboursementPartiel, [](auto& d) { d.montant = 150; }),
            IsEmpty());
    };
    const auto outside = [](F_PRET& pret) { pret.RU_RubriqueRembourse = 0; };
    const auto setDormant = [this](bool dormant) {
        return [=, this](int numero) {
            select(stored(numero).SA_Matricule);
            fiche().FP_Etab_.MiseEnSommeil = dormant;
            ASSERT_TRUE(saveSalarie(files()));
        };
    };
    const struct {
        const char* life;
        std::vector<double> due; // from January's closing on
        std::function<void(int)> inFebruary = {};
        std::function<void(F_PRET&)> adjust = {};
        std::function<void(int)> onceCalculated = {}, inMarch = {};
    } lives[] = {
        {"repaid", {300, 200, 100, 0}},
        {"stopped", {300, 300, 300, 300}, stop},
        {"stopped by an earlier version",
         {300, 300, 300, 300},
         [this](int numero) {
             const auto prets = openFile<F_PRET>();
             PrepareClePretNumero(*prets, numero);
             ASSERT_TRUE(found(SCHERCHER(prets, 1)));
             prets->PR_Pretarrete = 1;
             prets->PR_DateArret = date(31, 12);
             ASSERT_TRUE(written(SMODIFIER(prets)));
         }},
        {"missed", {300, 300, 200, 100}, {}, {}, setDormant(true), setDormant(false)},
        {"repaid in part", {300, 150, 150, 150}, repay},
        {"recomputed",
         {300, 100, 50, 0},
         repay,
         [](F_PRET& pret) { pret.PR_CalculAutomatique = 1; }},
        {"outside the payslips", {300, 200, 100, 0}, {}, outside},
        {"stopped outside them", {300, 300, 300, 300}, stop, outside},
    };
    std::vector<int> prets;
    for (const auto& life : lives) {
        const QString matricule = QString("1%1").arg(prets.size());
        hirePaid(matricule, 2000);
        prets.push_back(lend(matricule, [&](F_PRET& pret) {
                            pret.PR_MontantPret = 400;
                            pret.PR_TauxInteret = 0;
                            pret.PR_NbreEcheance = 4;
                            pret.PR_DatePremierEcheance = date(31, 1);
                            if (life.adjust)
                                life.adjust(pret);
                        }).PR_NoPret);
    }
    decide(prets, DecisionPret::Deblocage, [](auto& d) { d.effet = date(15, 1); });

    const auto happens = [&](auto event) {
        for (std::size_t i = 0; i < prets.size(); ++i) {
            if (lives[i].*event)
                (lives[i].*event)(prets[i]);
        }
    };
    using Life = std::remove_cvref_t<decltype(lives[0])>;
    for (int month = 0; month < 4; ++month) {
        if (month == 1)
            happens(&Life::inFebruary);
        if (month == 2)
            happens(&Life::inMarch);
        calculateAndPrint();
        if (month == 1)
            happens(&Life::onceCalculated);
        const DayNumber end = SocieteCourante->DonnePAI().DonneMoisDePaie().fin;
        ASSERT_TRUE(closeMois().moisCloture);
        ASSERT_TRUE(openNextMonth());
        const LignesEtatPrets etat =
            computeEtatPrets({.etat = EtatPrets::Situation, .dates = {0, end}});
        for (std::size_t i = 0; i < prets.size(); ++i) {
            SCOPED_TRACE(QString("%1, %2").arg(lives[i].life).arg(month + 1).toStdString());
            const double due = lives[i].due[month];
            const SituationPret shown = situationDuPret(stored(prets[i]), schedule(prets[i]));
            EXPECT_EQ(shown.due, due);
            EXPECT_EQ(shown.rembourse, 400 - due);
            const auto ligne = std::ranges::find_if(etat.lignes, [&](const LigneEtatPrets& l) {
                return l.genre == LigneEtatPrets::Detail && l.pret->pret.PR_NoPret == prets[i];
            });
            ASSERT_NE(ligne, etat.lignes.end());
            EXPECT_EQ(ligne->montants[MontantRestant], due);
            EXPECT_EQ(ligne->montants[MontantAmorti], 400 - due);
        }
    }
}

// February pays little, and March nothing. Two loans are always more than a tenth of the pay.
TEST_F(Loans, WhatATenthOfThePayDoesNotRepayIsDueLater)
{
    const struct {
        const char* life;
        std::function<void(F_PRET&)> adjust;
        int prets = 1;
    } lives[] = {{"without interest", [](F_PRET& pret) { pret.PR_TauxInteret = 0; }},
                 {"with interest and VAT",
                  [](F_PRET& pret) { pret.PR_TauxInteret = 12, pret.PR_TauxTva = 20; }},
                 {"quarterly",
                  [](F_PRET& pret) {
                      pret.PR_PeriodiciteEcheance = Trimestrielle;
                      pret.PR_NbreEcheance = 2;
                  }},
                 {"two loans", {}, 2}};
    struct Life {
        QString matricule;
        std::vector<int> prets = {};
        double due = 0, withheld = 0;
    };
    std::vector<Life> played;
    for (const auto& life : lives) {
        Life& his = played.emplace_back(Life{QString("2%1").arg(played.size())});
        hirePaid(his.matricule, 2500);
        for (int i = 0; i < life.prets; ++i) {
            his.prets.push_back(lend(his.matricule, [&](F_PRET& pret) {
                                    pret.PR_MontantPret = 600;
                                    pret.PR_NbreEcheance = 4;
                                    pret.PR_DatePremierEcheance = date(31, 1);
                                    if (life.adjust)
                                        life.adjust(pret);
                                }).PR_NoPret);
            for (const F_AMORTIS& e : schedule(his.prets.back()))
                his.due += e.AP_Annuite;
        }
        decide(his.prets, DecisionPret::Deblocage, [](auto& d) { d.effet = date(15, 1); });
    }

    const auto isRepaid = [this](const Life& his) {
        return std::ranges::all_of(his.prets, [this](int n) { return stored(n).PR_Pretsolde; });
    };
    for (int month = 1; month <= 10 && !std::ranges::all_of(played, isRepaid); ++month) {
        SCOPED_TRACE(month);
        for (const Life& his : played) {
            select(his.matricule);
            enterCumul(Cumul::SalaireMensuel, month == 2 ? 500 : month == 3 ? 0 : 2500);
            enter(8700, Element::TauxSalarial, 10); // the income tax leaves less
            save();
        }
        calculateAndPrint();
        double withheld = 0;
        for (Life& his : played) {
            select(his.matricule);
            EXPECT_LE(value(remboursement), retenuePermise(ContexteEvaluation(owner())));
            his.withheld += value(remboursement);
            withheld += value(remboursement);
        }
        // The reports say the same before the closing and after it.
        const Periode mois = SocieteCourante->DonnePAI().DonneMoisDePaie();
        const auto reported = [&](EtatPrets etat, MontantEtat montant) {
            const LignesEtatPrets lignes = computeEtatPrets({.etat = etat, .dates = mois});
            return lignes.lignes.empty() ? 0 : lignes.lignes.back().montants[montant];
        };
        const auto left = [&] {
            const LignesEtatPrets lignes =
                computeEtatPrets({.etat = EtatPrets::Situation, .dates = {0, mois.fin}});
            return lignes.lignes.back().montants[MontantRestant];
        };
        EXPECT_NEAR(reported(EtatPrets::Echeances, MontantEcheances), withheld, 0.001);
        const double before = left();
        ASSERT_TRUE(closeMois().moisCloture);
        EXPECT_NEAR(reported(EtatPrets::Echeances, MontantEcheances), withheld, 0.001);
        EXPECT_NEAR(left(), before, 0.001);
        ASSERT_TRUE(openNextMonth());
    }
    for (std::size_t i = 0; i < played.size(); ++i) {
        SCOPED_TRACE(lives[i].life);
        EXPECT_TRUE(isRepaid(played[i]));
        EXPECT_NEAR(played[i].withheld, played[i].due, 0.001);
        for (const int numero : played[i].prets) {
            const std::vector<F_AMORTIS> echeances = schedule(numero);
            EXPECT_EQ(int(echeances.size()), stored(numero).PR_NbreEcheance);
            for (std::size_t e = 1; e < echeances.size(); ++e)
                EXPECT_NEAR(echeances[e].AP_MontantCapitalDu,
                            echeances[e - 1].AP_MontantCapitalDu -
                                echeances[e - 1].AP_CapitalAmorti,
                            0.001);
        }
    }
}

TEST_F(Loans, WhatIsWithheldOfAHeavyInstalmentIsSaidOnce)
{
    decide({lend("0001").PR_NoPret}, DecisionPret::Deblocage);
    runMonths(1);
    for (const bool said : {true, false, false}) {
        select("0001");
        enterCumul(Cumul::SalaireMensuel, 3000);
        save();
        EXPECT_EQ(calculateAll().avecAnomalies, said ? QStringList{"0001"} : QStringList());
        runMonths(1);
    }
}

// A window holds the loan that it edits.
TEST_F(Loans, ADecisionWaitsForTheLoanItself)
{
    const int numero = lend("0001").PR_NoPret;
    {
        const ChildProcess elsewhere([=, this](const auto& ready) {
            takeOwnSession();
            reopen();
            const auto prets = openFile<F_PRET>();
            PrepareClePretNumero(*prets, numero);
            if (found(SCHERCHER(prets, 1)) && SLOCK(prets) == Status::Done)
                ready();
        });
        ASSERT_TRUE(elsewhere.isReady());
        EXPECT_THAT(decide({numero}, DecisionPret::Deblocage), ElementsAre(Says("autre poste")));
        EXPECT_FALSE(stored(numero).PR_Pretdebloque);
    }
    EXPECT_THAT(decide({numero}, DecisionPret::Deblocage), IsEmpty());
}

TEST_F(Loans, AnotherItemTakesOverTheInstalment)
{
    const int numero =
        lend("0001", [](F_PRET& pret) { pret.PR_DatePremierEcheance = date(31, 1); }).PR_NoPret;
    decide({numero}, DecisionPret::Deblocage, [](auto& d) { d.effet = date(15, 1); });
    calculateAll();
    select("0001");
    EXPECT_EQ(value(remboursement), 254.08);
    const auto prets = openFile<F_PRET>();
    PrepareClePretNumero(*prets, numero);
    ASSERT_TRUE(found(SCHERCHER(prets, 1)));
    prets->RU_RubriqueRembourse = 0;
    ASSERT_TRUE(written(SMODIFIER(prets)) && removeRetenue(prets->SA_Matricule, remboursement));
    EXPECT_EQ(stateOf("0001"), EtatPaie::ACalculer);
    select("0001");
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(remboursement), 0);
}

TEST_F(Loans, ADecisionNeverAsksForWhatAClosingHasSettled)
{
    const int numero =
        lend("0001", [](F_PRET& pret) { pret.PR_DatePremierEcheance = date(31, 1); }).PR_NoPret;
    decide({numero}, DecisionPret::Deblocage, [](auto& d) { d.effet = date(15, 1); });
    calculateAndPrint();
    ASSERT_TRUE(closeMois().moisCloture); // the company still shows January
    const double due = schedule(numero)[1].AP_MontantCapitalDu;
    EXPECT_EQ(due, 2753.42);
    EXPECT_EQ(situationDuPret(stored(numero), schedule(numero)).due, due);

    EXPECT_THAT(
        decide({numero}, DecisionPret::RemboursementPartiel, [](auto& d) { d.montant = 1000; }),
        IsEmpty());
    EXPECT_TRUE(stored(numero).PR_Pretarrete);
    EXPECT_THAT(decide({numero}, DecisionPret::RemboursementTotal), IsEmpty());
    EXPECT_EQ(stored(numero).PR_MontantRembourseTotal, 1753.42);
}

TEST_F(Loans, APartialRepaymentOfALoanThatRecomputesItselfLetsItRunOn)
{
    const int numero = lend("0001", [](F_PRET& pret) { pret.PR_CalculAutomatique = 1; }).PR_NoPret;
    decide({numero}, DecisionPret::Deblocage);
    const auto pay = [](DemandeDecision& d) { d.montant = 1500; };
    EXPECT_THAT(decide({numero}, DecisionPret::RemboursementPartiel, pay, true),
                ElementsAre(Says("recalcule")));
    EXPECT_THAT(decide({numero}, DecisionPret::RemboursementPartiel, pay), IsEmpty());
    EXPECT_FALSE(stored(numero).PR_Pretarrete);
    EXPECT_EQ(schedule(numero).front().AP_Annuite, 127.04);
    EXPECT_EQ(dates(numero).back(), "31/01/2027");
}

TEST_F(Loans, APostponementMovesWhatRemainsByItsOwnPeriods)
{
    const int mensuel = lend("0001").PR_NoPret;
    const int trimestriel = lend("0002", [](F_PRET& pret) {
                                pret.PR_PeriodiciteEcheance = Trimestrielle;
                                pret.PR_NbreEcheance = 3;
                                pret.PR_DatePremierEcheance = date(15, 3);
                            }).PR_NoPret;
    const int bloque = lend("0002").PR_NoPret;
    decide({mensuel, trimestriel}, DecisionPret::Deblocage);
    const auto two = [](DemandeDecision& d) { d.nombre = 2; };
    EXPECT_THAT(decide({mensuel, trimestriel, bloque}, DecisionPret::Report, two, true),
                ElementsAre("3 (0002 DUPONT) : Il n'est pas débloqué"));
    EXPECT_THAT(dates(trimestriel), ElementsAre("15/09/2026", "15/12/2026", "15/03/2027"));
    EXPECT_EQ(dates(mensuel).front(), "30/04/2026");
    const F_AMORTIS due = schedule(mensuel).front();
    EXPECT_EQ(due.AP_InteretsIntercalaires, 15);
    EXPECT_EQ(due.AP_Annuite, 269.08);
    EXPECT_EQ(dates(bloque).front(), "28/02/2026");

    // Once only, from 1 to 9, and only when something is left.
    EXPECT_THAT(decide({mensuel}, DecisionPret::Report, two), ElementsAre(Says("déjà reportée")));
    const int autre = lend("0001").PR_NoPret;
    decide({autre}, DecisionPret::Deblocage);
    for (const int nombre : {0, 10})
        EXPECT_THAT(
            decide({autre}, DecisionPret::Report, [=](auto& d) { d.nombre = Int16(nombre); }),
            ElementsAre(Says("1 à 9")));
}

TEST_F(Loans, AFlexibleLoanPostponedTwiceOwesWhatOneLongerPostponementCosts)
{
    create<F_TABGRH>([](F_TABGRH& type) {
        TABGRH_PrepareCle(type, TypeTableGRH::TypeDePret, "SOUPLE");
        type.TG_.Differentiel = 1;
    });
    const auto postponed = [this](std::initializer_list<int> fois) {
        const int numero = lend("0001", [](F_PRET& pret) {
                               pret.TG_TypeDePret = "SOUPLE";
                               pret.PR_CalculAutomatique = 1;
                           }).PR_NoPret;
        decide({numero}, DecisionPret::Deblocage);
        for (const int nombre : fois)
            EXPECT_THAT(decide({numero}, DecisionPret::Report,
                               [=](DemandeDecision& d) { d.nombre = Int16(nombre); }),
                        IsEmpty());
        // What is left is worked out again, and the interest of the postponements stays due.
        decide({numero}, DecisionPret::RemboursementPartiel,
               [](DemandeDecision& d) { d.montant = 1500; });
        return schedule(numero);
    };
    const std::vector<F_AMORTIS> once = postponed({2});
    const std::vector<F_AMORTIS> twice = postponed({1, 1});
    ASSERT_EQ(once.size(), twice.size());
    EXPECT_EQ(once.front().AP_InteretsIntercalaires, 15);
    for (std::size_t i = 0; i < once.size(); ++i) {
        EXPECT_EQ(once[i].AP_DateEcheance, twice[i].AP_DateEcheance);
        EXPECT_EQ(once[i].AP_Annuite, twice[i].AP_Annuite);
        EXPECT_EQ(once[i].AP_InteretsIntercalaires, twice[i].AP_InteretsIntercalaires);
    }
}

TEST_F(Loans, WhoHasLeftIsLentNothing)
{
    const int numero = lend("0001").PR_NoPret;
    const auto release = [&](DayNumber depart) {
        select("0001");
        fiche().FP_Societe_.DateDepart = depart;
        save();
        return decide({numero}, DecisionPret::Deblocage, [](auto& d) { d.effet = date(20, 1); });
    };
    EXPECT_THAT(release(date(15, 1)), ElementsAre(Says("quitté la société")));
    EXPECT_THAT(release(date(31, 1)), IsEmpty());
}

// A tenth of his salary: neither the contributions on an indemnity nor a month whose sales aren't
// typed yet lower it.
TEST_F(Loans, WhatMayBeWithheldFollowsTheSalaryAlone)
{
    constexpr int commissions = 190, csgOfSeverance = 7190;
    const auto permitted = [this] {
        calculateAll();
        select("0001");
        return retenuePermise(ContexteEvaluation(owner()));
    };
    const auto types = [this](int item, Element element, double value) {
        select("0001");
        enter(item, element, value);
        save();
    };
    const double usual = permitted();
    types(csgOfSeverance, Element::Base, 5000);
    EXPECT_NEAR(permitted(), usual, 0.01);
    EXPECT_GT(value(csgOfSeverance), 400);
    types(csgOfSeverance, Element::Base, 0);

    types(commissions, Element::MontantSalarial, 3000);
    const double ofAGoodMonth = permitted();
    EXPECT_GT(ofAGoodMonth, usual + 100);
    runMonths(1);
    EXPECT_NEAR(permitted(), usual, 1);
    EXPECT_NEAR(*echeancePermise("0001"), ofAGoodMonth, 0.01);

    // less what another loan takes
    decide({lend("0001").PR_NoPret}, DecisionPret::Deblocage);
    EXPECT_NEAR(*echeancePermise("0001"), ofAGoodMonth - 254.08, 0.01);
}

TEST_F(Loans, ARefusedDecisionIsNamedAndChangesNothing)
{
    const int numero = lend("0001").PR_NoPret;
    const struct {
        DecisionPret decision;
        std::function<void(DemandeDecision&)> fill;
        const char* raison;
    } steps[] = {
        {DecisionPret::Arret, {}, "pas débloqué"},
        {DecisionPret::Deblocage, [](auto& d) { d.effet = date(1, 3); }, "date"},
        {DecisionPret::Deblocage, {}, nullptr},
        {DecisionPret::Deblocage, {}, "déjà débloqué"},
        {DecisionPret::Contentieux, {}, "d'abord l'arrêter"},
        {DecisionPret::RemboursementPartiel, [](auto& d) { d.montant = 3000; }, "inférieur"},
        {DecisionPret::RemboursementPartiel, [](auto& d) { d.montant = 0; }, "inférieur"},
        {DecisionPret::Arret, {}, "motif"},
        {DecisionPret::Arret, [](auto& d) { d.motif = "DEPART"; }, nullptr},
        {DecisionPret::Report, [](auto& d) { d.nombre = 1; }, "arrêté"},
        {DecisionPret::Contentieux, [](auto& d) { d.montant = 3000.01; }, "inférieur"},
        {DecisionPret::Contentieux, [](auto& d) { d.montant = 3000; }, nullptr},
        {DecisionPret::RemboursementTotal, {}, nullptr},
        {DecisionPret::RemboursementTotal, {}, "soldé"},
    };
    for (const auto& step : steps) {
        const F_PRET before = stored(numero);
        const QStringList refuses = decide({numero}, step.decision, step.fill);
        if (step.raison) {
            EXPECT_THAT(refuses, ElementsAre(Says(step.raison)));
            EXPECT_EQ(stored(numero), before);
        } else {
            EXPECT_THAT(refuses, IsEmpty());
        }
    }
}

TEST_F(Loans, ADecisionSendsACalculatedPayslipBackUnderTheEmployeesLock)
{
    const int numero =
        lend("0001", [](F_PRET& pret) { pret.PR_DatePremierEcheance = date(31, 1); }).PR_NoPret;
    decide({numero}, DecisionPret::Deblocage, [](auto& d) { d.effet = date(15, 1); });
    calculateAll();
    const auto postpone = [](DemandeDecision& d) { d.nombre = 1; };
    {
        const ChildProcess elsewhere = holdElsewhere("0001");
        EXPECT_EQ(decide({numero}, DecisionPret::Report, postpone).size(), 1);
        EXPECT_EQ(dates(numero).front(), "31/01/2026");
    }
    EXPECT_THAT(decide({numero}, DecisionPret::Report, postpone), IsEmpty());
    EXPECT_EQ(stateOf("0001"), EtatPaie::ACalculer);
    EXPECT_NE(stateOf("0002"), EtatPaie::ACalculer);
    select("0001");
    ASSERT_TRUE(calculate());
    EXPECT_EQ(value(remboursement), 0);
}

TEST_F(Loans, EachDecisionIsInItsReportWithItsAmount)
{
    const Periode annee{date(1, 1), date(31, 12)};
    std::vector<int> prets;
    for (int i = 0; i < 5; ++i)
        prets.push_back(lend("0001").PR_NoPret);
    decide(prets, DecisionPret::Deblocage);
    const auto stop = [](DemandeDecision& d) { d.motif = "DEPART"; };
    decide({prets[0]}, DecisionPret::Report, [](auto& d) {
        d.nombre = 1;
        d.date = d.effet;
    });
    decide({prets[1]}, DecisionPret::RemboursementPartiel, [](auto& d) { d.montant = 1000; });
    decide({prets[2]}, DecisionPret::RemboursementTotal);
    decide({prets[3], prets[4]}, DecisionPret::Arret, stop);
    decide({prets[4]}, DecisionPret::Contentieux, [](auto& d) { d.montant = 2500; });

    const auto reported = [&](DecisionEditee decision) {
        const LignesEtatPrets etat = computeEtatPrets({.etat = EtatPrets::Decisions,
                                                       .decision = decision,
                                                       .dates = annee,
                                                       .datesDecisions = annee});
        std::map<int, double> decided;
        double total = 0;
        for (const LigneEtatPrets& ligne : etat.lignes) {
            if (ligne.genre == LigneEtatPrets::Detail)
                decided[ligne.pret->pret.PR_NoPret] += ligne.montants[MontantDecide];
            else if (ligne.genre == LigneEtatPrets::Total)
                total = ligne.montants[MontantDecide];
        }
        for (const auto& [numero, montant] : decided)
            total -= montant;
        EXPECT_NEAR(total, 0, 0.001);
        return decided;
    };
    using Decided = std::map<int, double>;
    EXPECT_EQ(reported(DecisionEditee::Report), (Decided{{prets[0], 0}}));
    EXPECT_EQ(reported(DecisionEditee::RemboursementPartiel), (Decided{{prets[1], 1000}}));
    EXPECT_EQ(reported(DecisionEditee::RemboursementTotal), (Decided{{prets[2], 3000}}));
    EXPECT_EQ(reported(DecisionEditee::Contentieux), (Decided{{prets[4], 2500}}));
    const Decided arretes = reported(DecisionEditee::Arret);
    EXPECT_TRUE(arretes.contains(prets[3]) && arretes.contains(prets[4]));
    EXPECT_FALSE(arretes.contains(prets[0]));
}

TEST_F(Loans, ThoseOfWhoIsAboveTheUsersLevelAreInNoReport)
{
    constexpr int niveau = 3, imprimer = 1204;
    const int vu = lend("0001").PR_NoPret;
    lend("0002");
    select("0002");
    fiche().FP_Identite_.Confidentialite = niveau;
    save();
    currentRights().set(imprimer, std::uint16_t(allRights & ~(1 << niveau)));
    for (const EtatPrets etat : {EtatPrets::Liste, EtatPrets::Amortissement}) {
        const LignesEtatPrets lignes = computeEtatPrets({.etat = etat, .dates = {0, DateSansFin}});
        ASSERT_EQ(lignes.prets.size(), 1u);
        EXPECT_EQ(lignes.prets[0].pret.PR_NoPret, vu);
        EXPECT_EQ(lignes.lignes.back().montants[MontantPrete], 3000);
    }
    currentRights() = {};
}

TEST_F(Loans, TheStatisticsHoldEachLoanOnceWhateverTheNumberOfCategories)
{
    constexpr int categories = colonnesParPage + 1;
    double lent = 0;
    for (int i = 1; i <= categories; ++i) {
        const QString matricule = QString("1%1").arg(i);
        hirePaid(matricule, 2000);
        fiche().FP_Affectation_.Categorie = QString("C%1").arg(i);
        save();
        lent += lend(matricule, [&](F_PRET& pret) {
                    pret.PR_MontantPret = 1000 * i;
                    pret.TG_TypeDePret = i % 2 ? "AUTO" : "LOGEMENT10"; // codes that fill the field
                }).PR_MontantPret;
    }
    std::map<QString, double> titled; // by title, in the total row
    std::map<QString, double> rows, parts;
    std::array<QString, colonnesParPage> titres;
    for (const auto& ligne : computeStatistiquesPrets({.etat = EtatPrets::Statistiques})) {
        if (ligne.genre == LigneStatistiquePrets::Titres)
            titres = ligne.titres;
        for (int i = 0; i < colonnesParPage && ligne.genre != LigneStatistiquePrets::Titres; ++i) {
            if (ligne.genre == LigneStatistiquePrets::Totaux)
                titled[titres[i]] += ligne.montants[i];
            else if (titres[i] != "Total")
                rows[ligne.code] += ligne.montants[i], parts[ligne.code] += ligne.parts[i];
        }
    }
    EXPECT_EQ(titled["Total"], lent);
    EXPECT_EQ(titled["C7"], 7000);
    EXPECT_EQ(rows, (std::map<QString, double>{{"AUTO", 16000}, {"LOGEMENT10", 12000}}));
    for (const auto& [code, part] : parts)
        EXPECT_NEAR(part, 100, 1e-9) << code.toStdString();
}

TEST_F(Loans, APostponementIsWholeOrNotAtAll)
{
    for (const bool killed : {false, true}) {
        const int numero = lend("0001", [](F_PRET& pret) { pret.PR_NbreEcheance = 3; }).PR_NoPret;
        decide({numero}, DecisionPret::Deblocage);
        const auto before = dates(numero);
        const auto unchanged = [&] {
            EXPECT_EQ(dates(numero), before);
            EXPECT_EQ(stored(numero).PR_NoReportEcheance, "");
        };
        const auto postpone = [&] {
            return decide({numero}, DecisionPret::Report,
                          [&](auto& d) {
                              d.nombre = 1;
                              d.numero = killed ? "R2" : "R1";
                          })
                .isEmpty();
        };
        const int writes =
            killed ? killAtEachWrite(postpone, unchanged) : failEachWrite(postpone, unchanged);
        EXPECT_GT(writes, 6);
    }
}

TEST_F(Loans, NumbersAreDrawnInTheSavingTransaction)
{
    EXPECT_EQ(lend("0001").PR_NoPret, 1);
    F_PRET pret = stored(1);
    const auto nothing = [&] {
        EXPECT_EQ(all<F_PRET>().size(), 1u);
        EXPECT_EQ(all<F_AMORTIS>().size(), 12u);
    };
    failEachWrite([&] { return createPret(pret); }, nothing);
    EXPECT_EQ(pret.PR_NoPret, 2);
}

} // namespace
} // namespace ravo::test
