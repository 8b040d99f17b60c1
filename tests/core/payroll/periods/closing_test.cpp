#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_AMORTIS.h"
#include "core/datamodel/records/F_BILCUM.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOM.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/records/F_HVAN.h"
#include "core/datamodel/records/F_PRET.h"
#include "core/datamodel/records/F_VAN.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/table_types.h"
#include "core/payroll/accounting/entry_models.h"
#include "core/payroll/accounting/fund_entries.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/employees/pay_state.h"
#include "core/payroll/employees/payments_made.h"
#include "core/payroll/entry/open_payslip.h"
#include "core/payroll/indicators/indicators.h"
#include "core/payroll/instalments/loan_items.h"
#include "core/payroll/loans/advances.h"
#include "core/payroll/parameters/item_usage.h"
#include "core/payroll/payslips/closed_payslips.h"
#include "core/payroll/payslips/duplicate_store.h"
#include "core/payroll/payslips/duplicates.h"
#include "core/payroll/periods/history_purge.h"
#include "support/core/sandbox.h"
#include "support/database/sql_server.h"
#include "support/database/write_faults.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

namespace ravo::test {
namespace {

void storeDuplicate(int salarie, int cloture)
{
    LotDeDuplicatas lot;
    lot.prepare(salarie, cloture, "x");
    ASSERT_TRUE(lot.write(salarie) && lot.finish());
}

constexpr int prime = 310;
constexpr int acompte = 8500;
const DayNumber endOfJanuary = JourDepuisDate(31, 1, 2026);

class Months : public MonthTest {
protected:
    Months()
    {
        hirePaid("0001", 3000);
        hirePaid("0002", 2000);
    }

    BilanCloture close(const QStringList& matricules, const OptionsCloture& options = {},
                       bool secondPass = false)
    {
        ClotureParLot cloture(owner(), options);
        for (const QString& matricule : matricules) {
            ChercheSalarie(files().add<F_SAL>(), matricule);
            issue = cloture.BCLO_G_ClotureSalarie();
        }
        const BilanCloture bilan = cloture.BCLO_G_TermineCloture();
        return secondPass && bilan.secondePassePossible ? cloture.BCLO_G_SecondePasse() : bilan;
    }

    std::vector<double> history(const QString& matricule, int cumul)
    {
        std::vector<double> values;
        for (const F_HCUM& stored : all<F_HCUM>()) {
            if (stored.SA_Matricule == matricule && stored.HU_Constante == cumul)
                values.push_back(stored.HU_ValeurCumul);
        }
        return values;
    }

    void change(const QString& matricule, const std::function<void(F_RENSSAL&)>& edit)
    {
        select(matricule);
        edit(fiche());
        ASSERT_TRUE(saveSalarie(files()));
    }

    // A few lines of each kind make every sort of write.
    void shortenPayslip(const QString& matricule)
    {
        select(matricule);
        Class_BulletinSalarie& bulletin = Get_PBulletinSalarie(files());
        for (const F_COTSAL* ligne : bulletin.lignes<F_COTSAL>()) {
            if (ligne->CB_Numero != 2200)
                bulletin.remove<F_COTSAL>(ligne->CB_Numero);
        }
        Class_CumulSalarie& cumuls = Get_PCumulSalarie(files());
        for (const F_CUMSAL* cumul : cumuls.lignes<F_CUMSAL>()) {
            if (cumul->VB_Numero != Cumul::Brut && cumul->VB_Numero != Cumul::CongesAcquis)
                cumuls.remove<F_CUMSAL>(cumul->VB_Numero);
        }
        save();
    }

    IssueCloture issue{};
};

TEST_F(Months, ClosingCountsTheIndicatorsThatNobodyTyped)
{
    constexpr int typed = 42;
    const DayNumber january = JourDepuisDate(1, 1, 2026);
    select("0001");
    const int numero = fiche().SA_No_Salarie;
    for (const auto& [code, byHand] : {std::pair("9010", 1), {"9020", 0}}) {
        create<F_BIL>([&](F_BIL& indicator) {
            indicator.IB_Code = QString(code);
            indicator.IB_Formule = FormuleIndicateur::Somme;
            indicator.IB_Valeur = Operand::ofCode(u"BRUT");
        });
        create<F_BILCUM>([&](F_BILCUM& value) {
            PrepareCleCumulBilan(value, numero, QString(code), january);
            value.BC_CalculValeur = typed;
            value.BC_Saisie = Byte(byHand);
        });
    }
    calculateAndPrint();
    ASSERT_TRUE(closeMois().moisCloture);
    std::map<QString, std::vector<double>> values;
    for (const F_BILCUM& value : all<F_BILCUM>()) {
        if (value.SA_No_Salarie == numero && value.IB_Code.text() >= "9")
            values[value.IB_Code].push_back(value.BC_CalculValeur);
    }
    EXPECT_EQ(values,
              (std::map<QString, std::vector<double>>{{"9010", {typed}}, {"9020", {3000}}}));
}

TEST_F(Months, ClosingWritesTheHistoryAndOpeningStartsACleanPayslip)
{
    select("0001");
    enter(prime, Element::MontantSalarial, 100);
    save();
    create<F_HCOM>([&](F_HCOM& c) {
        PrepareCleHistoCommentaire(c, fiche().SA_No_Salarie, prime, DateSansFin, 0, 0);
        c.HM_Commentaire1 = "Chantier";
    });
    create<F_VAN>([](F_VAN& v) { PrepareCleVentilation(v, 6, "0001", 1, 0, "ATELIER"); });
    // The user's share of an item, and the hours that an event gave the same section
    for (const int part : {100, 0}) {
        create<F_VAN>([=](F_VAN& v) {
            PrepareCleVentilation(v, 11, "0001", 0, prime, "ATELIER");
            v.VA_Pourcentage = part;
        });
    }
    calculateAndPrint();
    ASSERT_TRUE(closeMois().moisCloture);

    EXPECT_EQ(stateOf("0001"), EtatPaie::Cloture);
    EXPECT_EQ(value(prime), 0);
    EXPECT_GT(value(2200, Element::TauxSalarial), 0);
    EXPECT_EQ(fiche().FP_Conges_.AncienneteSociete, 1);
    EXPECT_EQ(history("0001", Cumul::Brut), std::vector{3100.0});
    const TValeursPeriodes closed = totalsOf("0001", Cumul::Brut);
    EXPECT_EQ(
        std::vector<double>({closed.Intermediaire, closed.Mois, closed.Trimestre, closed.Annee}),
        std::vector<double>({0, 3100, 3100, 3100}));
    ASSERT_EQ(all<F_HCOM>().size(), 1u);
    EXPECT_EQ(all<F_HCOM>()[0].HM_Date, endOfJanuary);
    ASSERT_EQ(all<F_HVAN>().size(), 3u);
    EXPECT_EQ(all<F_HVAN>()[0].KE_DateEffet, endOfJanuary);

    ASSERT_TRUE(openNextMonth());
    EXPECT_EQ(openNextMonth().issue, BilanOuverture::MoisNonCloture);
    reopen();
    EXPECT_EQ(parametresPaie().PP_MoisEnCours, 2);
    EXPECT_EQ(stateOf("0001"), EtatPaie::ACalculer);
    EXPECT_EQ(value(2200, Element::TauxSalarial), 0);
    EXPECT_EQ(fiche().FP_Salaire_.FinPeriodePaie, JourDepuisDate(28, 2, 2026));
    EXPECT_EQ(totalsOf("0001", Cumul::Brut).Mois, 0);
    ASSERT_TRUE(calculate());
    EXPECT_EQ(cumul(Cumul::Brut), 3000);
}

TEST_F(Months, AYearAddsUpToItsHistoryAndRollsLeaveOnce)
{
    setParameters([](F_PAI& pai) { pai.PP_MoisClotureConges = 5; });
    runMonths(11);
    calculateAndPrint();
    ASSERT_TRUE(closeMois().moisCloture);

    for (const int numero : {Cumul::Brut, Cumul::NetAPayer, Cumul::CotisationsPatronales}) {
        const std::vector<double> months = history("0001", numero);
        ASSERT_EQ(months.size(), 12u);
        EXPECT_NEAR(totalsOf("0001", numero).Annee, std::reduce(months.begin(), months.end()),
                    1e-6);
    }
    EXPECT_EQ(totalsOf("0001", Cumul::Brut).Trimestre, 9000);
    EXPECT_EQ(totalsOf("0001", Cumul::BrutConges).Annee, 7 * 3000);
    const double monthly = history("0001", Cumul::CongesAcquis).at(0);
    const auto conges = fiche().FP_Conges_;
    EXPECT_EQ(conges.AcquisPrecedent, 13) << "12.5 days are due whole";
    EXPECT_EQ(conges.ResteAPrendre, 13);
    EXPECT_NEAR(conges.AcquisEnCours, 7 * monthly, 1e-6);
    EXPECT_EQ(conges.CumulsBrutPrecedent, 5 * 3000);

    EXPECT_TRUE(openNextMonth().nouvelleAnnee);
    EXPECT_EQ(parametresPaie().PP_AnneeEnCours, 2027);
    EXPECT_EQ(totalsOf("0001", Cumul::Brut).Annee, 0);
    EXPECT_EQ(totalsOf("0001", Cumul::BrutConges).Annee, 7 * 3000);
    EXPECT_EQ(history("0001", Cumul::Brut).size(), 12u);
}

TEST_F(Months, QuartersAndYearsEndAsTheirModeSays)
{
    struct Case {
        int debutAnnee, mois, mode, conges;
        bool trimestre, annee;
    };
    for (const Case& c : {Case{1, 3, 0, 5, true, false},
                          {4, 3, 0, 5, true, true},
                          {4, 2, 0, 5, false, false},
                          {1, 5, 1, 5, true, true},
                          {1, 2, 1, 5, true, false},
                          {1, 12, 1, 0, true, false},
                          {1, 12, 2, 5, true, false},
                          {1, 1, 3, 5, true, true},
                          {1, 6, 9, 5, true, true},
                          {1, 12, 15, 5, true, true}}) {
        setParameters([&](F_PAI& pai) {
            pai.PP_DebutAnnee = Byte(c.debutAnnee);
            pai.PP_MoisEnCours = Byte(c.mois);
        });
        EXPECT_EQ(finDeTrimestre(c.mode, c.conges), c.trimestre) << c.mois << ' ' << c.mode;
        EXPECT_EQ(finDAnnee(c.mode, c.conges), c.annee) << c.mois << ' ' << c.mode;
    }
    setParameters([](F_PAI& pai) { pai.PP_DebutAnnee = 4; });
    EXPECT_EQ(rangDansAnneeDePaie(3), 12);
}

TEST_F(Months, TheMonthStaysOpenWhileAnybodyIsLeft)
{
    calculateAndPrint();
    BilanCloture bilan = close({"0001"});
    EXPECT_FALSE(bilan.moisCloture || bilan.secondePassePossible);
    EXPECT_EQ(bilan.restants, 1);

    giveAdvance("0002", 1, 200);
    bilan = close({"0001", "0002"});
    EXPECT_EQ(issue, IssueCloture::AcompteOuvert);
    EXPECT_FALSE(bilan.moisCloture || bilan.secondePassePossible);
    EXPECT_EQ(bilan.avecAcompte, 1);
    EXPECT_EQ(stateOf("0002"), EtatPaie::ACloturer);
    EXPECT_EQ(history("0001", Cumul::Brut).size(), 1u);
    EXPECT_TRUE(parametresPaie().PP_Mois_Ouvert);
}

TEST_F(Months, TheSecondPassDropsUnprintedPayslipsAndLeavesTheirLoansUnpaid)
{
    calculateAndPrint({"0001"});
    for (const int numero : {1, 2}) {
        const QString matricule = QString("000%1").arg(numero);
        create<F_PRET>([&](F_PRET& pret) {
            PrepareClePret(pret, numero, matricule, "");
            pret.PR_NbreEcheance = 1;
        });
        create<F_AMORTIS>([&](F_AMORTIS& echeance) {
            PrepareCleEcheancePret(echeance, matricule, numero, 1);
            echeance.AP_FlagagePret = EcheancePrelevee;
        });
    }
    EXPECT_TRUE(close({"0001", "0002"}, {}, true).moisCloture);
    EXPECT_EQ(stateOf("0002"), EtatPaie::Cloture);
    EXPECT_TRUE(history("0002", Cumul::Brut).empty());
    EXPECT_EQ(totalsOf("0002", Cumul::Brut).Annee, 0);
    EXPECT_EQ(all<F_AMORTIS>()[0].AP_FlagagePret, EcheanceSoldee);
    EXPECT_EQ(all<F_AMORTIS>()[1].AP_FlagagePret, EcheanceDue);
    EXPECT_TRUE(all<F_PRET>()[0].PR_Pretsolde);
    EXPECT_FALSE(all<F_PRET>()[1].PR_Pretsolde);
}

TEST_F(Months, IndividualClosingsOfOneDateShareAHistoryUnlessANewTypeIsAsked)
{
    const int numero = select("0001");
    const auto payAndClose = [&](bool nouveauType) {
        enter(prime, Element::MontantSalarial, 500);
        save();
        calculateAll({.periodeCommune =
                          DatesDePaie{endOfJanuary, JourDepuisDate(1, 1, 2026), endOfJanuary}});
        select("0001");
        ASSERT_TRUE(markBulletinEdite(files()));
        storeDuplicate(numero, numeroDuplicataEnAttente(fiche()));
        close({"0001"}, {ModeCloture::Individuelle, endOfJanuary, nouveauType});
    };
    const auto rates = [this] {
        std::vector<double> taux;
        for (const F_HCOT& stored : all<F_HCOT>())
            taux.push_back(stored.HC_Taux_Salarial + stored.HC_Taux_Patronal);
        return taux;
    };
    payAndClose(false);
    EXPECT_EQ(stateOf("0001"), EtatPaie::ACalculer);
    const std::vector<double> first = rates();
    payAndClose(false);
    EXPECT_EQ(issue, IssueCloture::Complete);
    EXPECT_EQ(rates(), first) << "funds are paid by it";
    EXPECT_TRUE(duplicataExiste(numero, 1)) << "damaged, it joins no other and is kept";
    EXPECT_TRUE(duplicataExiste(numero, 2));
    payAndClose(true);
    EXPECT_EQ(history("0001", Cumul::Brut), (std::vector{4000.0, 500.0}));
    EXPECT_EQ(totalsOf("0001", Cumul::Brut).Annee, 0);

    // What is added to a payslip that the accounting has would never be booked.
    const auto bulletins = openFile<F_HAFF>();
    ASSERT_TRUE(hasRecord(SDERNIERE(bulletins, 1)));
    bulletins->HA_FlagsBulletin = bulletinTransfere;
    ASSERT_TRUE(written(SMODIFIER(bulletins)));
    payAndClose(false);
    EXPECT_EQ(history("0001", Cumul::Brut), (std::vector{4000.0, 500.0, 500.0}));

    // The end of the month then adds up what he was paid.
    calculateAndPrint({"0002"});
    EXPECT_TRUE(close({"0001", "0002"}, {}, true).moisCloture);
    EXPECT_EQ(totalsOf("0001", Cumul::Brut).Annee, 5000);
}

TEST_F(Months, APeriodGivenForAllIsThatOfThePayslipUntilTheNextCalculation)
{
    const DayNumber first = JourDepuisDate(1, 1, 2026), middle = JourDepuisDate(15, 1, 2026);
    const auto periode = [&] {
        select("0001");
        const auto& paie = fiche().FP_Salaire_;
        return Periode{paie.DebutPeriodePaie, paie.FinPeriodePaie};
    };
    const auto calculateHalf = [&] {
        calculateAll({.periodeCommune = DatesDePaie{middle, first, middle}});
        EXPECT_EQ(periode(), (Periode{first, middle}));
    };
    calculateHalf();
    calculateAll();
    EXPECT_EQ(periode(), (Periode{first, endOfJanuary}));
    calculateHalf();
    ASSERT_TRUE(markBulletinEdite(files()));
    close({"0001"}, {ModeCloture::Individuelle});
    EXPECT_EQ(all<F_HAFF>().at(0).HA_FinPaiement, middle);
    EXPECT_EQ(periode(), (Periode{addDays(middle, 1), endOfJanuary}));
}

TEST_F(Months, TheDayOfPaymentIsTypedOnceAndAnEmployeeKeepsHisOwn)
{
    const auto paidOn = [this](const char* matricule) {
        select(matricule);
        return fiche().FP_Salaire_.DateDePaie.get();
    };
    calculateAll({.jourDePaie = JourDepuisDate(26, 1, 2026)});
    calculateAll();
    EXPECT_EQ(paidOn("0001"), JourDepuisDate(26, 1, 2026));
    runMonths(1);

    const DayNumber late = JourDepuisDate(5, 3, 2026);
    change("0002", [&](F_RENSSAL& fiche) { fiche.FP_Salaire_.DateDePaie = late; });
    hirePaid("0003", 1900);
    calculateAll();
    EXPECT_EQ(paidOn("0001"), JourDepuisDate(26, 2, 2026));
    EXPECT_EQ(paidOn("0002"), late);
    EXPECT_EQ(paidOn("0003"), JourDepuisDate(26, 2, 2026));
}

// The 5th of the month after, or the Friday before it; and the 28th, though it ends February.
TEST(PayDay, FollowsTheTypedOneAndIsOfNoWeekend)
{
    const auto day = [](int month, int day) { return JourDepuisDate(day, month, 2026); };
    const std::vector<DayNumber> cases[] = {
        {day(6, 5), day(7, 3), day(8, 5), day(9, 4), day(10, 5)},
        {day(1, 28), day(2, 27), day(3, 27), day(4, 28), day(5, 28)},
    };
    for (const std::vector<DayNumber>& days : cases) {
        const int typed = DateDepuisJour(days[0]).jour;
        MonthCompany company(2026, DateDepuisJour(days[0]).mois - (typed < 28));
        company.hirePaid("0001", 2000);
        company.calculateAll({.jourDePaie = days[0]});
        for (const DayNumber paid : days) {
            company.calculateAll();
            company.select("0001");
            EXPECT_EQ(company.fiche().FP_Salaire_.DateDePaie, paid)
                << FormateDate(paid).toStdString();
            company.runMonths(1);
        }
    }
}

// As its transfers: the last days of January and February 2026 are Saturdays.
TEST_F(Months, WithoutATypedDayPayslipsArePaidOnTheLastBankDay)
{
    for (const DayNumber paid :
         {JourDepuisDate(30, 1, 2026), JourDepuisDate(27, 2, 2026), JourDepuisDate(31, 3, 2026)}) {
        calculateAll();
        select("0001");
        EXPECT_EQ(fiche().FP_Salaire_.DateDePaie, paid);
        runMonths(1);
    }
}

TEST_F(Months, APayslipOfAnEarlierMonthSkipsTheMonthTotal)
{
    runMonths(1);
    calculateAndPrint();
    close({"0001"}, {ModeCloture::Individuelle, JourDepuisDate(20, 1, 2026)});
    const TValeursPeriodes brut = totalsOf("0001", Cumul::Brut);
    EXPECT_EQ(brut.Mois, 0);
    EXPECT_EQ(brut.Trimestre, 6000);
    EXPECT_FALSE(fiche().FP_Salaire_.Clot & IndicateurCloture::MensuelleDue);
}

TEST_F(Months, WhatAnotherPayslipOfTheMonthRepeatsIsNamed)
{
    const auto gives = [this](int item, const Operand& amount) {
        changeItem(item, [&](F_RUB& rubrique) {
            operandeDeRubrique(rubrique, Element::MontantSalarial) = amount;
        });
    };
    gives(310, Operand::ofValue(60));
    gives(110, Operand::ofCode(u"SAL_JOUR")); // a formula that knows no period
    const auto repeated = [this] {
        calculateAll();
        select("0001");
        return calculate().anomalies.join('|').toStdString();
    };
    EXPECT_EQ(repeated(), "");
    ASSERT_TRUE(markBulletinEdite(files()));
    close({"0001"}, {ModeCloture::Individuelle});
    EXPECT_THAT(repeated(), ::testing::MatchesRegex(".*rubrique 110.*encore 60,00 .*"));
    enter(310, Element::MontantSalarial, 0);
    enter(110, Element::MontantSalarial, 25); // typed for this payslip, and so due
    EXPECT_EQ(calculate().anomalies.join('|').toStdString(), "");
}

TEST_F(Months, WhoeverWasClosedWithHisDepartureNeedsNoOtherPayslip)
{
    for (const bool isOwedMore : {true, false}) {
        reopen();
        const Transaction undone;
        leavesOn(endOfJanuary)("0001");
        calculateAndPrint();
        close({"0001"}, {ModeCloture::Individuelle});
        if (isOwedMore)
            typed(310, Element::MontantSalarial, 60)("0001");
        EXPECT_EQ(closeMois().moisCloture, !isOwedMore);
    }
}

TEST_F(Months, AnEmployeeClosedAloneByMistakeHasNoThirteenthMonth)
{
    calculateAndPrint();
    close({"0001"}, {ModeCloture::Individuelle});
    calculateAndPrint();
    ASSERT_TRUE(closeMois().moisCloture);
    for (const int cumul : {Cumul::Brut, Cumul::SalaireMensuel, Cumul::PeriodesPayees,
                            Cumul::HoraireDeReference, Cumul::SalaireHoraire}) {
        const double salary = totalsOf("0001", cumul).Annee, other = totalsOf("0002", cumul).Annee;
        EXPECT_DOUBLE_EQ(salary,
                         cumul == Cumul::PeriodesPayees || cumul == Cumul::HoraireDeReference
                             ? other
                             : history("0001", cumul)[0])
            << cumul;
    }
}

// In every way in which it can hold something that is not money.
TEST_F(Months, ASecondPayslipThatPaysNothingIsKeptForItsDays)
{
    constexpr int frais = 8100, rttAcquis = CompteurLibre::PremierAcquis;
    const std::function<void()> cases[] = {
        [&] { enterCumul(Cumul::CongesSupplementaires, 2); },
        [&] { enterCumul(Cumul::ReposAcquis, 14); },
        [&] { enterCumul(Cumul::ReposPris, 7); },
        [&] { enterCumul(Cumul::FormationPrise, 7); },
        [&] { enterCumul(rttAcquis, 1); },
        [&] {
            enter(frais, Element::MontantSalarial, 300);
            enter(acompte, Element::MontantSalarial, 300);
        },
    };
    for (const auto& type : cases) {
        SCOPED_TRACE(&type - cases);
        const Transaction undone;
        calculateAndPrint();
        close({"0001"}, {ModeCloture::Individuelle});
        select("0001");
        type();
        save();
        calculateAndPrint();
        const size_t before = all<F_HAFF>().size();
        ASSERT_TRUE(closeMois().moisCloture);
        EXPECT_EQ(all<F_HAFF>().size(), before + 2);
    }
}

// It is erased with all that it held, which the user must type again.
TEST_F(Months, WhatAnUnprintedSecondPayslipHeldIsNamed)
{
    calculateAndPrint();
    close({"0001"}, {ModeCloture::Individuelle});
    giveAdvance("0001", 1, 300, EtatAcompte::AVerser);
    DonneesDePaie donnees;
    SalarieEnPaie salarie(owner(), donnees);
    ASSERT_TRUE(integreAcomptes(salarie, *donnees.rubrique(acompte), 1, endOfJanuary).total == 300);
    select("0001");
    enterCumul(100, 7);
    save();
    const QStringList effacees = close({"0001", "0002"}, {}, true).saisiesEffacees;
    ASSERT_EQ(effacees.size(), 1);
    EXPECT_TRUE(effacees[0].endsWith(" : Acompte 300,00, Heures d'absence non payées 7,00"));
}

TEST_F(Months, WhatWasTypedForWhoeverWasThenPutToSleepIsNamed)
{
    select("0001");
    enterCumul(100, 7);
    fiche().FP_Etab_.MiseEnSommeil = 1;
    save();
    calculateAndPrint({"0002"});
    const QStringList effacees = closeMois().saisiesEffacees;
    ASSERT_EQ(effacees.size(), 1);
    EXPECT_TRUE(effacees[0].endsWith(" : Heures d'absence non payées 7,00"));
}

TEST_F(Months, AnAdvanceWaitsForTheNextMonthOfWhoeverWasClosedAlone)
{
    calculateAndPrint();
    close({"0001"}, {ModeCloture::Individuelle});
    giveAdvance("0001", 1, 300, EtatAcompte::AVerser);
    ASSERT_TRUE(close({"0001", "0002"}, {}, true).moisCloture);
    ASSERT_TRUE(openNextMonth());
    DonneesDePaie donnees;
    SalarieEnPaie salarie(owner(), donnees);
    select("0001");
    EXPECT_EQ(integreAcomptes(salarie, *donnees.rubrique(acompte), 1, endOfJanuary).total, 300);
}

TEST_F(Months, AnAdvancePaidToWhoeverTurnsOutToHaveLeftIsNamed)
{
    giveAdvance("0001", 1, 300, EtatAcompte::AVerser);
    change("0001", [](F_RENSSAL& f) { f.FP_Salaire_.EtaPaie = EtatPaie::Parti; });
    calculateAndPrint({"0002"});
    const BilanCloture bilan = closeMois();
    EXPECT_TRUE(bilan.moisCloture);
    ASSERT_EQ(bilan.acomptesHorsPaie.size(), 1);
    EXPECT_TRUE(bilan.acomptesHorsPaie[0].endsWith(" : 300,00"));
}

// Whatever takes him out of the pay run once he was closed alone.
TEST_F(Months, APayslipClosedAloneCountsForTheYearOfWhoeverLeavesThePayRunThen)
{
    const struct {
        const char* matricule;
        std::function<void(F_RENSSAL&)> leaves;
        int etat;
    } cases[] = {
        {"0003", [](F_RENSSAL& f) { f.FP_Etab_.MiseEnSommeil = 1; }, EtatPaie::ACalculer},
        {"0004", [](F_RENSSAL& f) { f.FP_Salaire_.EtaPaie = EtatPaie::Parti; }, EtatPaie::Parti},
        {"0005", [](F_RENSSAL& f) { f.FP_Salaire_.EtaPaie = EtatPaie::HorsPaie; },
         EtatPaie::HorsPaie},
    };
    for (const auto& c : cases)
        hirePaid(c.matricule, 2000);
    calculateAndPrint();
    for (const auto& c : cases) {
        close({c.matricule}, {ModeCloture::Individuelle});
        change(c.matricule, c.leaves);
    }
    ASSERT_TRUE(closeMois().moisCloture);
    select("0002");
    const auto leave = fiche().FP_Conges_;
    for (const auto& c : cases) {
        SCOPED_TRACE(c.matricule);
        EXPECT_EQ(stateOf(c.matricule), c.etat);
        EXPECT_EQ(fiche().FP_Conges_.AcquisEnCours, leave.AcquisEnCours);
        EXPECT_EQ(totalsOf(c.matricule, Cumul::Brut).Annee, 2000);
    }
}

// Companies of older versions add a second payslip of the same date to the first.
TEST_F(Months, ASecondPayslipOfAMonthIsDatedInItWhateverTheCompanyDoesWithIt)
{
    for (const Byte typeDeCloture : {0, 1}) {
        setParameters([=](F_PAI& pai) { pai.PP_TypeDeCloture = typeDeCloture; });
        const DayNumber monthEnd = SocieteCourante->DonnePAI().DonneMoisDePaie().fin;
        const auto payAlone = [&](double bonus) {
            select("0001");
            enter(prime, Element::MontantSalarial, bonus);
            save();
            calculateAndPrint({"0001"});
            close({"0001"}, {ModeCloture::Individuelle, 0, typeDeCloture != 0});
        };
        payAlone(0);
        payAlone(500);
        select("0001");
        EXPECT_EQ(fiche().FP_Salaire_.DateDeCloture, monthEnd);
        calculateAndPrint();
        ASSERT_TRUE(closeMois().moisCloture);
        ASSERT_TRUE(openNextMonth());
        reopen();
        select("0001");
        ASSERT_TRUE(calculate());
        EXPECT_EQ(cumul(Cumul::Brut), 3000) << "the next month is paid";
        EXPECT_EQ(totalsOf("0001", Cumul::Brut).Annee, (typeDeCloture + 1) * 3500);
    }
}

TEST_F(Months, NoPayslipIsClosedOutsideThePayrollYear)
{
    calculateAndPrint();
    const DayNumber farAway = JourDepuisDate(28, 2, 2062);
    close({"0001"}, {ModeCloture::Individuelle, JourDepuisDate(31, 1, 2025)});
    EXPECT_EQ(issue, IssueCloture::HorsAnnee);
    change("0001", [=](F_RENSSAL& f) { f.FP_Salaire_.FinPeriodePaie = farAway; });
    for (const ModeCloture mode : {ModeCloture::Individuelle, ModeCloture::Mensuelle}) {
        EXPECT_FALSE(close({"0001"}, {mode}).secondePassePossible);
        EXPECT_EQ(issue, IssueCloture::HorsAnnee);
    }
    EXPECT_TRUE(history("0001", Cumul::Brut).empty());
}

TEST_F(Months, AnAdvanceThatIsNotNotedAsPaidIsNotForgotten)
{
    calculateAndPrint();
    select("0001");
    auto* acompte =
        CSAL_X_Free_Cum2_Sal<F_CUM2SAL>(Get_PCumulSalarie(files()), NumeroCumul::PremierAcompte);
    acompte->VC_Cumul_.ElementAVerser = Operand::ofValue(200);
    CSAL_X_Ecr_Cum2_Sal(Get_PCumulSalarie(files()), *acompte);
    save();
    const BilanCloture bilan = close({"0002", "0001"});
    EXPECT_EQ(issue, IssueCloture::AcompteAVerser);
    EXPECT_FALSE(bilan.moisCloture);
    EXPECT_EQ(bilan.avecAcompte, 1);
}

TEST_F(Months, LeaveTakenInAdvanceIsOwedInTheNextLeaveYear)
{
    setParameters([](F_PAI& pai) { pai.PP_MoisClotureConges = 1; });
    for (const auto& [left, carryOver, expected] :
         {std::tuple(-5.0, false, -5.0), {-5.0, true, -5.0}, {3.0, false, 0.0}, {3.0, true, 3.0}}) {
        const Transaction undone;
        change("0001", [=](F_RENSSAL& f) { f.FP_Conges_.ResteAPrendre = left; });
        calculateAndPrint();
        ASSERT_TRUE(closeMois().moisCloture);
        select("0001");
        const double earned = fiche().FP_Conges_.AcquisEnCours;
        ASSERT_TRUE(openNextMonth({.reporterConges = carryOver}));
        select("0001");
        EXPECT_EQ(fiche().FP_Conges_.ResteAPrendre, std::ceil(earned) + expected);
    }
}

TEST_F(Months, OpeningDecidesWhoIsInThePayRun)
{
    hirePaid("0003", 1000);
    hirePaid("0004", 1000);
    calculateAndPrint();
    ASSERT_TRUE(closeMois().moisCloture);
    change("0001", [](F_RENSSAL& f) { f.FP_Societe_.DateDepart = endOfJanuary; });
    change("0002", [](F_RENSSAL& f) { f.FP_Societe_.DateDepart = JourDepuisDate(10, 2, 2026); });
    change("0003", [](F_RENSSAL& f) { f.FP_Societe_.DateDEmbauche = JourDepuisDate(20, 3, 2026); });

    int seen = 0;
    const QByteArray before = snapshot();
    EXPECT_EQ(openNextMonth({.avancement = [&](const F_SAL&, int) { return ++seen < 3; }}).issue,
              BilanOuverture::Interrompu);
    EXPECT_TRUE(snapshot() == before);

    ASSERT_TRUE(openNextMonth());
    EXPECT_EQ(stateOf("0001"), EtatPaie::Parti);
    EXPECT_EQ(stateOf("0003"), EtatPaie::HorsPaie);
    EXPECT_EQ(stateOf("0002"), EtatPaie::ACalculer);
    EXPECT_EQ(fiche().FP_Salaire_.DateDePaie, JourDepuisDate(10, 2, 2026));
}

TEST_F(Months, WhoLeavesWithinTheMonthIsPaidWithTheOthersUnlessHeWasBefore)
{
    const auto february = [](int day) { return JourDepuisDate(day, 2, 2026); };
    calculateAndPrint();
    ASSERT_TRUE(closeMois().moisCloture);
    change("0002", [&](F_RENSSAL& f) { f.FP_Societe_.DateDepart = february(10); });
    ASSERT_TRUE(openNextMonth());
    const auto paidOn = [&](const OptionsCalcul& options) {
        calculateAll(options);
        select("0002");
        EXPECT_EQ(fiche().FP_Salaire_.FinPeriodePaie, february(10));
        return fiche().FP_Salaire_.DateDePaie.get();
    };
    {
        select("0002");
        BulletinEnSaisie bulletin;
        ASSERT_TRUE(bulletin.load(files().add<F_SAL>().recordNumber()));
        EXPECT_EQ(bulletin.entete.dateDePaie, february(27));
        EXPECT_FALSE(bulletin.isModified());
        for (const DayNumber typed : {february(27), february(10)}) {
            bulletin.entete.dateDePaie = typed;
            ASSERT_TRUE(bulletin.compute());
            EXPECT_EQ(bulletin.fiche().FP_Salaire_.DateDePaie, typed);
        }
        bulletin.entete.dateDePaie = february(27);
        ASSERT_TRUE(bulletin.compute());
    }
    EXPECT_EQ(paidOn({}), february(27));
    EXPECT_EQ(paidOn({.jourDePaie = february(26)}), february(26));
    for (const bool isPrinted : {false, true}) {
        fiche().FP_Salaire_.DateDePaie = february(10);
        save();
        ASSERT_TRUE(!isPrinted || markBulletinEdite(files()));
        EXPECT_EQ(paidOn({}), february(isPrinted ? 10 : 26));
    }
    ASSERT_TRUE(noteSortie(owner(), {.salarie = fiche().SA_No_Salarie}, Voie::Paiement,
                           {.montant = 700, .date = february(12)}));
    EXPECT_EQ(paidOn({.jourDePaie = february(26)}), february(12));
}

// In a month to come: his last day isn't over when he is calculated.
TEST(PayDay, IsHisLastOneUnlessThatIsOfAWeekend)
{
    constexpr int year = 2060;
    const auto august = [](int day) { return JourDepuisDate(day, 8, year); };
    MonthCompany company(year, 8);
    const std::map<int, int> paidOn{{20, 20}, {28, 31}, {29, 31}};
    for (const auto& [last, paid] : paidOn) {
        const QString matricule = QString::number(last);
        company.hirePaid(matricule, 2000);
        leavesOn(august(last), "FIN")(matricule);
        enterPayslip(matricule, [&, paid = paid](BulletinEnSaisie& bulletin) {
            EXPECT_EQ(bulletin.entete.dateDePaie, august(paid)) << "proposed";
        });
    }
    company.calculateAll();
    for (const auto& [last, paid] : paidOn) {
        company.select(QString::number(last));
        EXPECT_EQ(company.fiche().FP_Salaire_.DateDePaie, august(paid)) << last;
    }
}

TEST_F(Months, TheOpeningNamesWhoEnteredAfterTheClosing)
{
    calculateAndPrint();
    ASSERT_TRUE(closeMois().moisCloture);
    hirePaid("0003", 1000);
    const BilanOuverture opening = openNextMonth();
    EXPECT_EQ(opening.sansBulletin.size(), 1);
    EXPECT_TRUE(opening.sansBulletin.join(' ').contains("0003"));
}

TEST_F(Months, KilledAtAnyWriteThenRunAgainIsTheSameAsOneCleanRun)
{
    setParameters([](F_PAI& pai) { pai.PP_MoisClotureConges = 1; });
    calculateAndPrint();
    shortenPayslip("0001");
    shortenPayslip("0002");
    const std::function<bool()> steps[] = {[] { return closeMois().moisCloture; },
                                           [] { return bool(openNextMonth()); }};
    for (const auto& step : steps) {
        QByteArray clean;
        {
            const Transaction undone;
            ASSERT_TRUE(step());
            clean = snapshot();
        }
        EXPECT_GT(killAtEachWrite(step, [] {}), 10);
        reopen();
        EXPECT_TRUE(snapshot() == clean);
    }
}

// The company is not opened between the crash and the moment when its backup takes its place.
// RAVO_TRIES=100 makes as many tries.
TEST_F(Months, ABackupPutBackAfterAClosingDiedIsTheBackup)
{
    const int asked = qEnvironmentVariableIntValue("RAVO_TRIES");
    const QString path = GSOC_CheminBase();
    calculateAndPrint();
    const QByteArray atBackup = snapshot();
    GSOC_FermeBases();
    const QByteArray backup = contentOf(path);
    reopen();
    for (int hired = 0; hired < 20; ++hired)
        hirePaid(QString::number(1000 + hired), 2500);
    calculateAndPrint();
    GSOC_FermeBases();
    const QByteArray later = contentOf(path);

    int tries = 0, leftJournals = 0;
    killAtRandomWrites(
        asked == 0 ? 5 : asked,
        [&] {
            reopen();
            return closeMois().moisCloture;
        },
        [&] {
            ++tries;
            leftJournals += QFile::exists(path + "-journal");
            writeFile(path, backup);
            reopen();
            EXPECT_TRUE(snapshot() == atBackup);
            GSOC_FermeBases();
            writeFile(path, later);
        },
        Writes::Disk);
    EXPECT_GT(leftJournals, 3);
    std::cout << tries << " backups put back, " << leftJournals << " beside a journal\n";
    reopen();
}

TEST_F(Months, ARefusedWriteLeavesTheEmployeeAsHeWas)
{
    calculateAndPrint();
    shortenPayslip("0001");
    const QByteArray before = snapshot();
    failEachWrite([&] { return !close({"0001"}).erreur; },
                  [&] { EXPECT_TRUE(snapshot() == before); });
    EXPECT_EQ(history("0001", Cumul::Brut), std::vector{3000.0});
}

TEST_F(Months, AnEmployeeHeldElsewhereIsLeftAsHeIs)
{
    calculateAndPrint();
    {
        const ChildProcess other = holdElsewhere("0001");
        ASSERT_TRUE(other.isReady());
        EXPECT_EQ(close({"0002", "0001"}, {ModeCloture::Individuelle}).clotures, 1);
        EXPECT_EQ(issue, IssueCloture::Verrouille);
    }
    waitForKilledSessions();
    EXPECT_EQ(stateOf("0001"), EtatPaie::ACloturer);
    EXPECT_EQ(stateOf("0002"), EtatPaie::ACalculer);
    ASSERT_TRUE(close({"0001", "0002"}, {}, true).moisCloture);

    const ChildProcess other = holdElsewhere("0002");
    EXPECT_EQ(openNextMonth().matricule, "0002");
    EXPECT_EQ(stateOf("0001"), EtatPaie::Cloture);
    EXPECT_EQ(parametresPaie().PP_MoisEnCours, 1);
}

TEST_F(Months, AnAdvanceIsTakenFromTheNetOnce)
{
    select("0001");
    ASSERT_TRUE(calculate());
    const double net = cumul(Cumul::NetAPayer);
    giveAdvance("0001", 1, 100, EtatAcompte::AVerser);
    giveAdvance("0001", 2, 50, EtatAcompte::Verse);
    giveAdvance("0001", 3, 30, EtatAcompte::Integre);
    EXPECT_EQ(calculateAll().avecAnomalies, QStringList{"0001"});
    select("0001");

    // Paid once December was closed
    const DayNumber before = JourDepuisDate(28, 12, 2025);
    DonneesDePaie donnees;
    SalarieEnPaie salarie(owner(), donnees);
    const auto integrate = [&] {
        return integreAcomptes(salarie, *donnees.rubrique(acompte), 0b11111, before);
    };
    const AcomptesIntegres first = integrate();
    EXPECT_EQ(first.total, 150);
    EXPECT_EQ(first.ignores, std::vector{3});
    EXPECT_EQ(integrate().issue, AcomptesIntegres::Aucun);
    EXPECT_EQ(history("0001", NumeroCumul::PremierAcompte + 1), std::vector{50.0});

    // Whoever empties its line, or lowers it, is told.
    for (const double typed : {0, 100, 150}) {
        select("0001");
        enter(acompte, Element::MontantSalarial, typed);
        save();
        EXPECT_EQ(calculateAll().avecAnomalies.isEmpty(), typed == 150) << typed;
    }

    runMonths(2);
    const std::vector<double> paid = history("0001", Cumul::NetAPayer);
    EXPECT_NEAR(paid.at(0), net - 150, 1e-6);
    EXPECT_NEAR(paid.at(1), net, 1e-6);
}

// Whether a payslip was paid alone before its closing, and the advance before its return.
TEST_F(Months, WhatWasPaidFollowsItsPayslip)
{
    select("0001");
    const int salarie = fiche().SA_No_Salarie;
    const PieceVersee net{.salarie = salarie}, advance{.salarie = salarie, .acompte = 1};
    const auto paid = [&](const PieceVersee& piece) { return dejaSorti(owner(), piece).total(); };
    const auto pay = [&](const PieceVersee& piece, double montant) {
        ASSERT_TRUE(
            noteSortie(owner(), piece, Voie::Paiement, {.montant = montant, .date = endOfJanuary}));
    };
    giveAdvance("0001", 1, 100, EtatAcompte::AVerser);
    pay(advance, 100);
    DonneesDePaie donnees;
    SalarieEnPaie employee(owner(), donnees);
    ASSERT_EQ(integreAcomptes(employee, *donnees.rubrique(acompte), 1, endOfJanuary).total, 100);
    EXPECT_EQ(paid(advance), 0) << "the next one is another";

    calculateAndPrint();
    pay(net, 1500);
    pay(net, 20);
    EXPECT_EQ(paid(net), 1520);
    close({"0001"}, {.mode = ModeCloture::Individuelle, .date = JourDepuisDate(15, 1, 2026)});
    EXPECT_EQ(paid(net), 0);
    calculateAndPrint();
    pay(net, 700);
    ASSERT_TRUE(closeMois().moisCloture);
    const PieceVersee first{.salarie = salarie, .bulletin = JourDepuisDate(15, 1, 2026)},
        second{.salarie = salarie, .bulletin = endOfJanuary};
    EXPECT_EQ(paid(net), 0);
    EXPECT_EQ(paid(first), 1520);
    EXPECT_EQ(paid(second), 700);
    ASSERT_TRUE(purgeHistoriques({.limite = JourDepuisDate(20, 1, 2026)}).terminee);
    EXPECT_EQ(paid(first), 0);
    EXPECT_EQ(paid(second), 700);
}

// It takes its closed months along, to other accounts.
TEST_F(Months, ABookedPayslipIsToCorrectWhenItsContributionGoesToAnotherFund)
{
    constexpr int provident = 6200, same = 4, other = 3;
    runMonths(1);
    for (const F_HAFF& each : all<F_HAFF>()) {
        const auto payslips = openFile<F_HAFF>();
        ASSERT_TRUE(found(readRecord(payslips, each.NoEnreg)));
        payslips->HA_FlagsBulletin |= bulletinTransfere;
        ASSERT_TRUE(written(SMODIFIER(payslips)));
    }
    const auto items = openFile<F_RUB>();
    PrepareCleRubrique(items, provident);
    ASSERT_TRUE(found(SCHERCHER(items, 2)));
    ASSERT_EQ(items->RU_Caisse, same);
    for (const auto& [before, now] : {std::pair(same, other), std::pair(other, same)}) {
        items->RU_Caisse = now;
        ASSERT_TRUE(written(SMODIFIER(items)));
        ASSERT_TRUE(suitSaCaisse(items, before) && ouvreLesEcrituresDeSaCaisse(items, before) &&
                    noteCaisseCorrigee(items, before));
        for (const F_HAFF& each : all<F_HAFF>())
            EXPECT_EQ((each.HA_FlagsBulletin & corrigeDepuisSonTransfert) != 0, now == other);
    }
}

// Part of the year was paid elsewhere, and only its totals were typed.
TEST_F(Months, ACorrectedPayslipMovesTheTotalsByItsOwnDifference)
{
    runMonths(1);
    select("0001");
    DonneesDePaie donnees;
    SalarieEnPaie salarie(owner(), donnees);
    constexpr int salaireDeBase = 100;
    F_BNSSAL* ligne = salarie.bulletin.LireLigne<F_BNSSAL>(salaireDeBase);
    ligne->RB_Rub_.Val_Monsal_annee += 7000;
    CSAL_X_Free_Cum_sal(salarie.cumuls, Cumul::Brut)->VB_.ValeurCum_.Annee += 7000;
    salarie.bulletin.markAllModified();
    salarie.cumuls.markAllModified();
    ASSERT_TRUE(salarie.write());

    const auto payslip = [&] {
        return bulletinsClotures(donnees, salarie.salarie->SA_No_Salarie).at(0);
    };
    const auto bulletins = openFile<F_HAFF>();
    ASSERT_TRUE(found(readRecord(bulletins, payslip().NoEnreg)));
    bulletins->HA_FlagsBulletin = bulletinTransfere;
    ASSERT_TRUE(written(SMODIFIER(bulletins)));
    for (const int difference : {1, -1, 1}) {
        const auto lines = lignesDuBulletin(donnees, payslip());
        LigneCloturee line = *std::ranges::find(lines, salaireDeBase, &LigneCloturee::code);
        line.valeurs[int(Element::MontantSalarial)] += difference;
        EXPECT_FALSE(corrigeHistorique(salarie, {line}));
        EXPECT_EQ((payslip().HA_FlagsBulletin & corrigeDepuisSonTransfert) != 0, difference > 0)
            << "the books are right again once it is put back";
    }
    EXPECT_EQ(totalsOf("0001", Cumul::Brut).Annee, 10000);
    EXPECT_EQ(
        Get_PBulletinSalarie(files()).LireLigne<F_BNSSAL>(salaireDeBase)->RB_Rub_.Val_Monsal_annee,
        10001);
}

TEST_F(Months, APurgeStopsAtItsLimit)
{
    runMonths(2);
    const int numero = select("0001");
    for (const int cloture : {1, 2})
        storeDuplicate(numero, cloture);

    ASSERT_TRUE(purgeHistoriques({.limite = endOfJanuary, .duplicatasSeuls = true}).terminee);
    EXPECT_FALSE(duplicataExiste(numero, 1));
    EXPECT_TRUE(duplicataExiste(numero, 2));
    EXPECT_EQ(all<F_HAFF>().size(), 4u);

    const std::size_t lines = all<F_HCOT>().size();
    ASSERT_TRUE(purgeHistoriques({.limite = endOfJanuary}).terminee);
    EXPECT_EQ(all<F_HAFF>().size(), 2u);
    EXPECT_EQ(all<F_HCOT>().size(), lines / 2);
    EXPECT_NE(all<F_SAL>()[0].SA_Cloture, 0);

    ASSERT_TRUE(purgeHistoriques({.limite = JourDepuisDate(28, 2, 2026)}).terminee);
    EXPECT_TRUE(all<F_HBNS>().empty() && all<F_HCUM>().empty());
    EXPECT_EQ(all<F_SAL>()[0].SA_Cloture, 0);
}

TEST_F(Months, APurgeKeepsThePayslipsThatAFixedTermContractStillNeeds)
{
    change("0002", [](F_RENSSAL& f) {
        f.FP_Contrat_.Nature = codeDeTableComplet(TypeTable::NatureContrat, "CDD");
    });
    runMonths(2);
    EXPECT_EQ(purgeHistoriques({.limite = endOfJanuary}).cddEnCours, QStringList{"0002"});
    EXPECT_EQ(history("0001", Cumul::Brut), std::vector{3000.0});
    EXPECT_EQ(history("0002", Cumul::Brut), (std::vector{2000.0, 2000.0}));

    // Those that are left don't make the others look unpaid.
    ASSERT_TRUE(purgeHistoriques({.limite = JourDepuisDate(28, 2, 2026)}).terminee);
    EXPECT_EQ(calculateAll().avecAnomalies, QStringList());
}

TEST_F(Months, ANewYearDeletesTheDepartedWhomNothingRefersTo)
{
    setParameters([](F_PAI& pai) {
        pai.PP_DebutAnnee = 2;
        pai.PP_SupressionSal = 1;
    });
    for (const char* matricule : {"0001", "0002"}) {
        change(matricule, [](F_RENSSAL& f) {
            f.FP_Societe_.DateDepart = endOfJanuary;
            f.FP_Societe_.SalarieASupprimer = 1;
        });
    }
    create<F_PRET>([](F_PRET& pret) {
        PrepareClePret(pret, 1, "0002", "");
        pret.PR_Pretdebloque = 1;
    });
    runMonths(1);
    EXPECT_EQ(all<F_SAL>().size(), 2u) << "their last year is still to be declared";
    runMonths(12);
    ASSERT_EQ(all<F_SAL>().size(), 1u);
    EXPECT_EQ(all<F_SAL>()[0].SA_Matricule, "0002");
    EXPECT_TRUE(history("0001", Cumul::Brut).empty());
    EXPECT_EQ(all<F_HAFF>().size(), 1u);
}

// What is typed concerns its payslip. Hours of a month before that this one pays are nobody's
// correction.
TEST_F(Months, ATypedReliefLeavesTheContributionsOfTheNextMonthsAlone)
{
    constexpr int cappedPension = 2200, relief = 7600, sundays = 306;
    constantIs("DIM_COMPTE", 1);
    runMonths(1);
    const DayNumber sunday = JourDepuisDate(25, 1, 2026);
    isAbsent("0002", "1000", {sunday, sunday}, 7);
    typed(relief, Element::MontantPatronal, -100)("0002");
    calculateAll();
    select("0002");
    EXPECT_GT(value(sundays), 0);
    runMonths(1);
    calculateAll();
    select("0002");
    EXPECT_EQ(value(cappedPension, Element::Base), cumul(Cumul::Brut));
}

} // namespace
} // namespace ravo::test
