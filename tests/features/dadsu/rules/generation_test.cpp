#include "annual_company.h"
#include "core/database/transaction.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/histories/histories.h"
#include "core/datamodel/links/stoppages.h"
#include "core/datamodel/records/F_ArretDeTravail.h"
#include "core/datamodel/records/F_ArretRegul.h"
#include "core/datamodel/records/F_COL.h"
#include "core/datamodel/records/F_ETA.h"
#include "core/datamodel/records/F_GHRSAL.h"
#include "core/datamodel/records/F_HST_CHANGEMENT.h"
#include "core/datamodel/records/F_HST_CONTRAT.h"
#include "core/datamodel/records/F_HST_DADSU.h"
#include "core/datamodel/records/F_HST_PREVOYANCE.h"
#include "core/datamodel/records/F_PREVOYANCESALARIE.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/datamodel/tables/categories.h"
#include "core/datamodel/tables/code_masks.h"
#include "core/datamodel/tables/lookups.h"
#include "core/maintenance/installation/installation.h"
#include "core/payroll/calculation/item_totals.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/periods/period_opening.h"
#include "core/session/users.h"
#include "core/workstation/modules.h"
#include "features/dadsu/rules/declaration_tree.h"
#include "features/dadsu/rules/file/declaration_file.h"
#include "features/dadsu/rules/records/F_TDU_BENEFICIAIRE.h"
#include "features/dadsu/rules/records/F_TDU_ETABLISSEMENT.h"
#include "features/dadsu/rules/records/F_TDU_EVENEMENT.h"
#include "features/dadsu/rules/records/F_TDU_HONORAIRE.h"
#include "support/database/read_faults.h"
#include "support/database/write_faults.h"

#include <gmock/gmock.h>

namespace ravo::test {
namespace {

DayNumber day(int jour, int mois)
{
    return JourDepuisDate(jour, mois, 2026);
}

class AnnualDeclaration : public AnnualCompany {
protected:
    std::vector<RecordNumber> only(const char* matricule) const
    {
        std::vector<RecordNumber> one;
        for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
            if (salarie.SA_Matricule == matricule)
                one.push_back(salarie.NoEnreg);
        }
        return one;
    }

    template <DictionaryRecord R>
    R store(const R& record) const
    {
        const auto file = openFile<R>();
        *file = record;
        file->NoEnreg = {};
        EXPECT_TRUE(written(SCREER(file)));
        return *file;
    }

    void changesSituationOn(DayNumber date) const
    {
        F_HST_CHANGEMENT change;
        change.SA_Matricule = "0001";
        change.ZR_ACH_Entite = TypeHistorique::Changement;
        change.ACH_CodeMotifDADSU = "902";
        change.ACH_Date = date;
        store(change);
    }

    std::vector<F_TDU_PERIODE> periodsOf(const QString& matricule) const
    {
        auto periods = all<F_TDU_PERIODE>(2);
        std::erase_if(periods, [&](const auto& p) { return p.Matricule != matricule; });
        return periods;
    }
};

// Months that another program paid come without the cumul of the benefits in kind.
TEST_F(AnnualDeclaration, DeclaresWhatThePayslipsPaid)
{
    const auto paid = paidInTheYear();
    const auto history = openFile<F_HCUM>();
    for (const F_HCUM& each : records(history, 1)) {
        EXPECT_TRUE(each.HU_Constante != Cumul::AvantagesEnNature || written(SDETRUIRE(history)));
    }
    ASSERT_EQ(generate(yearToDeclare()), 0);
    std::map<QString, std::array<double, PaidKinds>> declared;
    std::map<QString, int> periods;
    for (const F_TDU_PERIODE& p : all<F_TDU_PERIODE>(2)) {
        const double sums[] = {p.BaseBrute,          p.BasePlafonnee,   p.BaseCSG,
                               p.NetImposable,       p.AvantagesNature, p.HeuresSupMontant,
                               p.FraisProfessionnels};
        for (int kind = 0; kind < PaidKinds; ++kind)
            declared[p.Matricule][kind] += sums[kind];
        ++periods[p.Matricule];
    }
    ASSERT_EQ(declared.size(), 20u);
    std::array<int, PaidKinds> seen{};
    for (const auto& [matricule, sums] : paid) {
        for (int kind = 0; kind < PaidKinds; ++kind) {
            EXPECT_NEAR(declared[matricule][kind], sums[kind], periods[matricule])
                << matricule.toStdString() << ", amount " << kind;
            seen[kind] += sums[kind] != 0;
        }
    }
    EXPECT_THAT(seen, ::testing::Each(::testing::Gt(0)));
}

// Some are declared apart. Whoever has moved there since stays with those that paid him.
TEST_F(AnnualDeclaration, LeavesOutWhomAnotherEstablishmentPaid)
{
    const auto sites = openFile<F_ETA>();
    ASSERT_TRUE(ChercheEtablissement(sites, "   2"));
    EnsembleMarques apart;
    apart.add(sites->NoEnreg);
    auto parametres = yearToDeclare();
    parametres.etablissementsExclus = &apart;
    ASSERT_EQ(generate(parametres), 0);
    const std::size_t declared = all<F_TDU_SALARIE>().size();
    EXPECT_GT(declared, 0U);
    const auto salaries = openFile<F_SAL>();
    for (const F_SAL& salarie : records(salaries, 1)) {
        salaries->ET_Etablissement = sites->ET_Code;
        ASSERT_TRUE(written(SMODIFIER(salaries))) << salarie.SA_Matricule.text().toStdString();
    }
    ASSERT_EQ(generate(parametres), 0); // beside the first one
    EXPECT_EQ(all<F_TDU_SALARIE>().size(), 2 * declared);
}

// The value-sharing bonus and the season tickets, beside each refund of expenses.
TEST_F(AnnualDeclaration, NamesTheKindOfWhatBearsNoContribution)
{
    double paid = 0;
    std::vector<F_HBNS> refunds;
    for (const F_HBNS& each : records(openFile<F_HBNS>(), 1)) {
        if (each.HB_Rubrique == 8100)
            refunds.push_back(each);
    }
    for (F_HBNS& refund : refunds) {
        paid += refund.HB_Montant;
        for (const int item : {555, 8110}) {
            refund.HB_Rubrique = item;
            store(refund);
        }
    }
    ASSERT_EQ(generate(yearToDeclare()), 0);
    double vouchers = 0, tickets = 0, others = 0;
    for (const F_TDU_PERIODE& p : all<F_TDU_PERIODE>(2)) {
        vouchers += p.TitresRestaurant;
        tickets += p.TransportPublic;
        others += p.AutreSommeExoneree;
    }
    ASSERT_GT(paid, 0);
    const double roundings = double(refunds.size());
    EXPECT_EQ(vouchers, 0);
    EXPECT_NEAR(tickets, paid, roundings);
    EXPECT_NEAR(others, paid, roundings);
}

TEST_F(AnnualDeclaration, FollowsWhatHappenedInTheYear)
{
    ASSERT_EQ(generate(yearToDeclare()), 0);

    const auto left = periodsOf("0018");
    ASSERT_EQ(left.size(), 1u);
    EXPECT_EQ(left[0].Fin, day(31, 1));
    EXPECT_EQ(left[0].MotifFin, "010");
    const auto hired = periodsOf("0020");
    ASSERT_EQ(hired.size(), 1u);
    EXPECT_EQ(hired[0].Debut, day(2, 2));
    EXPECT_EQ(hired[0].MotifDebut, "001");
    const auto moved = periodsOf("0015");
    ASSERT_EQ(moved.size(), 2u);
    EXPECT_NE(moved[0].NIC, moved[1].NIC);
    EXPECT_EQ(moved[1].Debut, addDays(moved[0].Fin, 1));

    const auto absences = all<F_TDU_EVENEMENT>();
    const auto sickness = std::ranges::find(absences, Day(day(9, 3)), &F_TDU_EVENEMENT::Debut);
    ASSERT_NE(sickness, absences.end());
    EXPECT_EQ(sickness->Fin, day(13, 3));
    EXPECT_EQ(sickness->Valeur, 3500);

    double contributions = 0;
    for (const F_TDU_BASEPREV& bases : all<F_TDU_BASEPREV>())
        contributions += bases.Cotisations;
    double paid = 0;
    for (const F_HCOT& each : records(openFile<F_HCOT>(), 1)) {
        if (each.HC_Rubrique == 6100 || each.HC_Rubrique == 6200)
            paid += each.HC_Montant_Salarial + each.HC_Montant_Patronal;
    }
    EXPECT_GT(paid, 0);
    EXPECT_NEAR(contributions, paid, 0.01);

    std::map<QString, double> fees;
    for (const F_TDU_BENEFICIAIRE& each : all<F_TDU_BENEFICIAIRE>()) {
        for (const F_TDU_HONORAIRE& amount : all<F_TDU_HONORAIRE>()) {
            if (amount.IdBeneficiaire == each.IdBeneficiaire)
                fees[each.SIREN] += amount.Montant;
        }
    }
    EXPECT_EQ(fees, (std::map<QString, double>{{"999765431", 3050}, {"999888886", 984.5}}));
    EXPECT_EQ(all<F_TDU_ETABLISSEMENT>().size(), 2u);
}

// He changed in mid-month: the payslip of that month counts in one period, and in one part of his
// provident contract.
// July has 161 of his hours, and his contract pays 151.67 in each month.
TEST_F(AnnualDeclaration, CountsNoHourOfAMonthThatHeWasAwayFor)
{
    constexpr int ofIllness = 101;
    const std::vector<RecordNumber> one = only("0001");
    auto parametres = yearToDeclare();
    parametres.salaries = &one;
    const auto hours = [&] {
        EXPECT_EQ(generate(parametres), 0);
        const auto periods = periodsOf("0001");
        return periods.empty() ? 0 : periods.back().HeuresPayees.get();
    };
    const int whole = hours();
    F_HCUM absence;
    for (const F_HCUM& each : records(openFile<F_HCUM>(), 1)) {
        if (each.SA_Matricule == "0001" && each.HU_Date == day(31, 7))
            absence = each;
    }
    for (const int cumul : {ofIllness, Cumul::HeuresAbsence}) {
        absence.HU_Constante = cumul;
        absence.HU_ValeurCumul = 161;
        store(absence);
    }
    EXPECT_NEAR(hours(), whole - 151.67, 1);
}

TEST_F(AnnualDeclaration, CountsThePayslipOfAChangeOnce)
{
    changesSituationOn(day(16, 6));
    F_HST_PREVOYANCE contract;
    contract.SA_Matricule = "0001";
    contract.ZR_ACP_Entite = TypeHistorique::Prevoyance;
    const auto own = openFile<F_PREVOYANCESALARIE>();
    PrepareClePrevoyanceSalarie(own, contract.SA_Matricule, {});
    ASSERT_TRUE(hasRecord(SCHERCHER(own, 1)));
    contract.ACP_Prevoyance = own->CP_Code;
    contract.ACP_AdherentALaDADSU = 1;
    contract.ACP_Date = day(10, 9);
    store(contract);

    const std::vector<RecordNumber> one = only("0001");
    auto parametres = yearToDeclare();
    parametres.salaries = &one;
    ASSERT_EQ(generate(parametres), 0);
    EXPECT_EQ(periodsOf("0001").size(), 2u);
    EXPECT_EQ(all<F_TDU_BASEPREV>().size(), 5u); // of two contracts
    double gross = 0;
    double declared = 0;
    for (const F_TDU_PERIODE& period : periodsOf("0001"))
        gross += period.BaseBrute;
    for (const F_TDU_BASEPREV& bases : all<F_TDU_BASEPREV>())
        declared += bases.Brut;
    EXPECT_NEAR(gross, paidInTheYear()["0001"][Gross], 2);
    EXPECT_NEAR(declared, 2 * paidInTheYear()["0001"][Gross], 0.01);
}

// Records of his history from before it kept that say nothing of it.
TEST_F(AnnualDeclaration, TellsWhenSomebodyLostHisUnemploymentInsurance)
{
    constexpr Byte insured = 0, uninsured = 1;
    FileOwner owner;
    const auto fiches = owner.files().add<F_RENSSAL>();
    for (const F_RENSSAL& each : records(fiches, 1)) {
        if (each.SA_Matricule == "0001")
            break;
    }
    F_RENSSAL before = *fiches;
    ASSERT_EQ(before.SA_Matricule, "0001");
    ASSERT_EQ(before.FP_AssujettissementAssedic, insured);
    fiches->FP_AssujettissementAssedic = uninsured;
    ASSERT_TRUE(written(SMODIFIER(fiches)));
    ASSERT_TRUE(HST_EcritHistoriques(
        owner, before,
        {.types = EnsembleHistoriques().set(TypeHistorique::DADSU), .date = day(30, 6)}));
    changesSituationOn(day(1, 7));

    const std::vector<RecordNumber> one = only("0001");
    auto parametres = yearToDeclare();
    parametres.salaries = &one;
    const auto declared = [&] {
        EXPECT_EQ(generate(parametres), 0);
        std::vector<QString> codes;
        for (const F_TDU_PERIODE& period : periodsOf("0001"))
            codes.push_back(period.AssujettiAssedic);
        return codes;
    };
    std::vector<QString> codes = declared();
    ASSERT_EQ(codes.size(), 2u);
    EXPECT_NE(codes[0], codes[1]);

    const auto history = openFile<F_HST_DADSU>();
    for (F_HST_DADSU& each : records(history, 1)) {
        each.ADU_AssujettissementConnu = 0;
        ASSERT_TRUE(written(SMODIFIER(history)));
    }
    codes.insert(codes.end(), 2, codes[1]);
    EXPECT_EQ(declared(), codes);
}

TEST_F(AnnualDeclaration, CountsEachPayslipOfTheMonthOfADeparture)
{
    F_SAL salarie;
    salarie.SA_No_Salarie = 999;
    for (const auto& [date, debut, fin] : {std::tuple(day(9, 3), day(1, 3), day(9, 3)),
                                           {day(31, 3), day(1, 3), day(9, 3)},
                                           {day(30, 4), day(1, 4), day(30, 4)}}) {
        F_HAFF bulletin;
        PrepareCleHistoAffectation(bulletin, salarie.SA_No_Salarie, date, 0);
        bulletin.HA_DebutPaiement = debut;
        bulletin.HA_FinPaiement = fin;
        store(bulletin);
    }
    HistoriqueDePaie paie;
    paie.read(salarie, {day(1, 1), day(31, 12)});
    EXPECT_EQ(payslipsOf(paie, {day(1, 1), day(9, 3)}, 0).fin, day(31, 3));
}

TEST_F(AnnualDeclaration, TakesInAnAbsenceThatBeganTheYearBefore)
{
    const auto events = openFile<F_GHRSAL>();
    for (const F_GHRSAL& event : records(events, 1)) {
        if (event.EV_PeriodeDebut != day(9, 3))
            continue;
        F_GHRSAL earlier = event;
        earlier.EV_PeriodeDebut = addDays(day(1, 1), -3);
        earlier.EV_PeriodeFin = earlier.EV_DateValidite = day(2, 1);
        earlier.IdGHrSal = 0;
        store(earlier);
        break;
    }
    auto parametres = yearToDeclare();
    ASSERT_EQ(generate(parametres), 0);
    const auto declared = all<F_TDU_EVENEMENT>();
    const auto begun = [&](DayNumber date) {
        return std::ranges::find(declared, Day(date), &F_TDU_EVENEMENT::Debut)->AvantPeriode.text();
    };
    ASSERT_GE(declared.size(), 2u);
    EXPECT_EQ(begun(addDays(day(1, 1), -3)), "01");
    EXPECT_EQ(begun(day(9, 3)), "00");

    // The control report names the same absences.
    parametres.compteRenduSeul = 1;
    parametres.sansPeriodesCompletes = 1;
    std::vector<int> lines;
    parametres.proprietaire = &lines;
    parametres.rapport = [](void* self, LigneRapportDADSU::Code code, const LigneRapportDADSU&) {
        static_cast<std::vector<int>*>(self)->push_back(code);
    };
    ASSERT_EQ(generate(parametres), 0);
    EXPECT_EQ(std::ranges::count(lines, LigneRapportDADSU::Evenement), std::ssize(declared));
}

// A leave has a line in each month, who came late had none, and short-time work is unpaid hours
// that its own item pays.
TEST_F(AnnualDeclaration, TellsOneLeaveOnceAndShortTimeAsSuch)
{
    constexpr int shortTime = 550, badWeather = 551;
    F_GHRSAL line;
    for (const F_GHRSAL& event : records(openFile<F_GHRSAL>(), 1)) {
        if (event.EV_PeriodeDebut == day(9, 3))
            line = event;
    }
    const auto away = [&](const char* nature, const char* reason, Periode days, double hours) {
        line.NE_CodeNature = nature;
        line.TA_Motif = codeDeTableComplet(TypeTable::MotifAbsence, reason);
        line.EV_PeriodeDebut = days.debut;
        line.EV_PeriodeFin = line.EV_DateValidite = days.fin;
        line.EV_Valeur = hours;
        line.IdGHrSal = 0;
        store(line);
    };
    away("0130", "MATERNITE", {day(20, 4), day(30, 4)}, 63);
    away("0130", "MATERNITE", {day(1, 5), day(31, 5)}, 140);
    away("0130", "MATERNITE", {day(1, 6), day(12, 6)}, 70);
    away("0130", "MATERNITE", {day(27, 7), day(31, 7)}, 35);
    line.EV_FlagsControl.set(EtatEvenement::Suite);
    away("0130", "MATERNITE", {day(1, 8), day(2, 8)}, 0); // the weekend after it
    line.EV_FlagsControl.set(EtatEvenement::Suite, false);
    away("0100", "SANSSOLDE", {day(6, 7), day(6, 7)}, 0.5); // late
    away("0170", "AUTRE", {day(7, 7), day(7, 7)}, 3.5);
    away("0100", "SANSSOLDE", {day(13, 7), day(15, 7)}, 21);
    away("0100", "SANSSOLDE", {day(15, 7), day(15, 7)}, -7); // given back
    away("0100", "SANSSOLDE", {day(20, 7), day(20, 7)}, 7);
    away("0100", "SANSSOLDE", {day(20, 7), day(20, 7)}, -7);
    away("0100", "SANSSOLDE", {day(3, 8), day(3, 8)}, 7);
    away("0100", "SANSSOLDE", {day(10, 8), day(10, 8)}, 7);
    away("0100", "SANSSOLDE", {day(11, 8), day(11, 8)}, 4);
    F_HBNS paid;
    for (const F_HBNS& each : records(openFile<F_HBNS>(), 1)) {
        if (each.SA_No_Salarie == line.SA_No_Salarie && each.HB_Date == day(31, 8))
            paid = each;
    }
    ASSERT_NE(paid.HB_Date, 0);
    paid.HB_Rubrique = shortTime;
    paid.HB_Nombre = 11;
    store(paid);
    // Bad weather, without the first hour of the week
    away("0100", "SANSSOLDE", {day(7, 9), day(8, 9)}, 14);
    paid.HB_Date = day(30, 9);
    paid.HB_Rubrique = badWeather;
    paid.HB_Nombre = 13;
    store(paid);

    // He came back earlier, or later, than the closed payslips knew.
    for (const auto& [days, known, hours] :
         {std::tuple(Periode{day(5, 10), day(9, 10)}, day(16, 10), -35.),
          {{day(16, 11), day(27, 11)}, day(20, 11), 35.}}) {
        F_ArretDeTravail stoppage;
        stoppage.SA_NumeroSal = line.SA_No_Salarie;
        stoppage.ARR_DateDeDebut = days.debut;
        stoppage.ARR_DateDeFin = days.fin;
        line.EV_NumeroDeLaFicheDOrigine = store(stoppage).IdArretDeTravail;
        line.EV_TypeDeLaFicheDOrigine = OrigineEvenement::Arret;
        away("0110", "MALADIE", {days.debut, known}, hours < 0 ? 70 : 35);
        F_ArretRegul correction;
        correction.ARG_IdArretDeTravail = line.EV_NumeroDeLaFicheDOrigine;
        correction.ARG_DateDeValidite = day(1, 12);
        line.EV_NumeroDeLaFicheDOrigine = store(correction).IdArretRegul;
        line.EV_TypeDeLaFicheDOrigine = OrigineEvenement::Regularisation;
        away("0110", "MALADIE", {day(1, 12), day(1, 12)}, hours);
    }

    ASSERT_EQ(generate(yearToDeclare()), 0);
    std::map<DayNumber, std::tuple<DayNumber, QString, int>> declared;
    for (const F_TDU_EVENEMENT& each : all<F_TDU_EVENEMENT>()) {
        if (each.NumeroSalarie == int(line.SA_No_Salarie))
            declared[each.Debut] = {each.Fin, each.Code, int(each.Valeur)};
    }
    declared.erase(day(9, 3));
    const std::map<DayNumber, std::tuple<DayNumber, QString, int>> expected{
        {day(20, 4), {day(12, 6), "02", 27300}}, {day(13, 7), {day(14, 7), "05", 1400}},
        {day(27, 7), {day(2, 8), "02", 3500}},   {day(3, 8), {day(3, 8), "05", 700}},
        {day(10, 8), {day(11, 8), "07", 1100}},  {day(7, 9), {day(8, 9), "07", 1400}},
        {day(5, 10), {day(9, 10), "01", 3500}},  {day(16, 11), {day(27, 11), "01", 7000}}};
    EXPECT_EQ(declared, expected);
    double hours = 0;
    for (const F_TDU_SALARIE& each : all<F_TDU_SALARIE>())
        hours += each.HeuresChomageAnnuelles;
    EXPECT_EQ(hours, 24);
}

TEST_F(AnnualDeclaration, TellsThePensionSchemesOfTheirMembersAlone)
{
    constexpr Byte mutuelle = 5;
    const auto codes = openFile<F_TAB>();
    ASSERT_TRUE(TABLE_ChercheCode(codes, TypeTable::OrganismeDestinataire, "A0001"));
    codes->TA_TypeOrganismeDestinataire = mutuelle;
    ASSERT_TRUE(written(SMODIFIER(codes)));
    auto parametres = yearToDeclare();
    parametres.choix = 5;
    ASSERT_EQ(generate(parametres), 0);
    EXPECT_TRUE(all<F_TDU_SALARIE>().empty());
    EXPECT_TRUE(all<F_TDU_EVENEMENT>().empty());
}

TEST_F(AnnualDeclaration, OfAMonthAddsUpBonusesAndArrears)
{
    const auto items = openFile<F_RUB>();
    for (F_RUB& item : records(items, 1)) {
        if (item.RU_type == RubriqueCotisation)
            continue;
        item.RU_TypeDePrimeVersee = 2;
        item.RU_PeriodiciteDeLaPrime = 3;  // by the quarter,
        item.RU_PrimeVerseeATermeEchu = 1; // for the one before
        setSensDeclare(item, Declaration::DadsuTemps, 17, 1);
        ASSERT_TRUE(written(SMODIFIER(items)));
    }
    double paid = 0;
    for (const F_HBNS& line : records(openFile<F_HBNS>(), 1)) {
        if (line.SA_Matricule == "0001" && line.HB_Date == day(31, 12))
            paid += line.HB_Montant;
    }
    const std::vector<RecordNumber> one = only("0001");
    auto parametres = yearToDeclare();
    parametres.salaries = &one;
    parametres.famille = FamilleDADSU::Mensuelle;
    parametres.debut = day(1, 12);
    ASSERT_EQ(generate(parametres), 0);
    const auto bonuses = all<F_TDU_PRIME>();
    const auto arrears = all<F_TDU_RAPPEL>();
    ASSERT_EQ(bonuses.size(), 1u);
    ASSERT_EQ(arrears.size(), 1u);
    EXPECT_NEAR(bonuses[0].Montant, paid, 0.01);
    EXPECT_NEAR(arrears[0].Montant, paid, 0.01);
    EXPECT_EQ(bonuses[0].Debut, day(1, 7));
    EXPECT_EQ(bonuses[0].Fin, day(30, 9));
}

// The values of the year are those of his last period at work.
TEST_F(AnnualDeclaration, OfWhoWasPaidAfterHeLeftHasHisValuesOfTheYear)
{
    F_HST_CHANGEMENT change;
    change.SA_Matricule = "0018";
    change.ZR_ACH_Entite = TypeHistorique::Changement;
    change.ACH_CodeMotifDADSU = "096";
    change.ACH_Activite = 2;
    change.ACH_Date = day(1, 3);
    store(change);
    change.ACH_Activite = 1;
    change.ACH_Date = day(31, 3);
    store(change);
    ASSERT_EQ(generate(yearToDeclare()), 0);
    const auto periods = periodsOf("0018");
    ASSERT_EQ(periods.size(), 2u);
    EXPECT_EQ(periods[0].MotifDebut, "095");
    EXPECT_EQ(periods[0].Fin, day(1, 1));
    EXPECT_TRUE(periods[0].Droits1200.isEmpty());
    EXPECT_EQ(periods[1].MotifFin, "010");
    EXPECT_FALSE(periods[1].Droits1200.isEmpty());
}

// Whatever the changes say, what he was paid is declared.
TEST_F(AnnualDeclaration, PutsAllPaidTimeInAPeriod)
{
    const auto fiche = openFile<F_RENSSAL>();
    const auto changes = openFile<F_HST_CHANGEMENT>();
    const auto change = [this](DayNumber date, const char* code, int activite) {
        F_HST_CHANGEMENT change;
        change.SA_Matricule = "0001";
        change.ZR_ACH_Entite = TypeHistorique::Changement;
        change.ACH_CodeMotifDADSU = code;
        change.ACH_Activite = activite;
        change.ACH_Date = date;
        store(change);
    };
    struct Case {
        const char* what;
        std::function<void()> story;
        std::vector<std::tuple<DayNumber, DayNumber, QString, QString>> periods;
    };
    const DayNumber first = day(1, 1);
    const DayNumber last = day(31, 12);
    const Case cases[] = {
        {"a departure that an older version kept after it was taken back",
         [&] { change(day(20, 2), "010", 1); },
         {{first, last, "097", "098"}}},
        {"a contract renewed",
         [&] {
             fiche->FP_Societe_.DateDEmbauche = day(1, 7);
             change(day(1, 7), "001", 2);
         },
         {{first, day(30, 6), "097", "902"}, {day(1, 7), last, "001", "098"}}},
        {"a departure with no reason",
         [&] { fiche->FP_Societe_.DateDepart = last - 1; },
         {{first, last - 1, "097", ""}}},
        {"pay after a departure",
         [&] {
             fiche->FP_Societe_.DateDepart = day(31, 10);
             change(day(31, 10), "010", 1);
             change(day(30, 11), "096", 1);
         },
         {{first, day(31, 10), "097", "010"},
          {first, first, "095", "096"},
          {first, first, "095", "096"}}},
        {"pay after a departure that goes on next year",
         [&] {
             fiche->FP_Societe_.DateDepart = day(31, 10);
             fiche->FP_EtatPaieComplementaire = EtatComplementaire::EnCours;
             change(day(31, 10), "010", 1);
             change(day(1, 11), "096", 2);
         },
         {{first, day(31, 10), "097", "010"}, {first, first, "095", "096"}}},
        {"the same, that no history tells",
         [&] {
             fiche->FP_Societe_.DateDepart = day(31, 10);
             fiche->FP_EtatPaieComplementaire = EtatComplementaire::EnCours;
             change(day(31, 10), "010", 1);
         },
         {{first, day(31, 10), "097", "010"}, {first, first, "095", "096"}}},
    };
    const std::vector<RecordNumber> one = only("0001");
    auto parametres = yearToDeclare();
    parametres.salaries = &one;
    for (const Case& each : cases) {
        SCOPED_TRACE(each.what);
        const Transaction undone;
        ASSERT_TRUE(hasRecord(SPREMIERE(fiche, 1)));
        each.story();
        ASSERT_TRUE(written(SMODIFIER(fiche)));
        ASSERT_EQ(generate(parametres), 0);
        double gross = 0;
        std::vector<std::tuple<DayNumber, DayNumber, QString, QString>> periods;
        for (const F_TDU_PERIODE& p : periodsOf("0001")) {
            gross += p.BaseBrute;
            periods.emplace_back(p.Debut, p.Fin, p.MotifDebut, p.MotifFin);
        }
        std::ranges::sort(periods, {}, [](const auto& p) {
            return std::pair(std::get<2>(p) == "095", std::get<0>(p));
        });
        EXPECT_EQ(periods, each.periods);
        EXPECT_NEAR(gross, paidInTheYear()["0001"][Gross], 3);
        ASSERT_TRUE(deleteDeclaration(das, all<F_TDU_DECLARATION>().back().IdDeclaration));
    }
}

TEST_F(AnnualDeclaration, IsWholeOrDoesNotExist)
{
    const std::vector<RecordNumber> one = only("0001");
    auto parametres = yearToDeclare();
    parametres.salaries = &one;
    const auto nothingLeft = [&] {
        EXPECT_TRUE(all<F_TDU_DECLARATION>().empty());
        EXPECT_TRUE(all<F_TDU_PERIODE>().empty());
    };

    auto stopped = yearToDeclare();
    int shown = 0;
    stopped.proprietaire = &shown;
    stopped.avance = [](void* count, const F_SAL&, int total) {
        return ++*static_cast<int*>(count) < total;
    };
    EXPECT_EQ(generate(stopped), CodeGeneration::Arretee);
    EXPECT_GT(shown, 1);
    nothingLeft();

    EXPECT_GT(failEachWrite([&] { return generate(parametres) == 0; }, nothingLeft), 10);
    EXPECT_EQ(all<F_TDU_SALARIE>().size(), 1u);

    // Deleting it leaves nothing either, and another declaration stays.
    ASSERT_EQ(generate(parametres), 0);
    const auto declarations = all<F_TDU_DECLARATION>();
    ASSERT_EQ(declarations.size(), 2u);
    ASSERT_TRUE(deleteDeclaration(das, declarations[0].IdDeclaration));
    EXPECT_EQ(all<F_TDU_PERIODE>().size(), 1u);
    ASSERT_TRUE(deleteDeclaration(das, declarations[1].IdDeclaration));
    nothingLeft();
    EXPECT_TRUE(all<F_TDU_PREVOYANCE>().empty());
    EXPECT_TRUE(all<F_TDU_ENTETE>().empty());

    for (const int rank : {1, 40, 200, 400}) {
        {
            const FailingRead broken(rank);
            EXPECT_NE(generate(parametres), 0) << "read " << rank;
            EXPECT_TRUE(broken.reached());
        }
        nothingLeft();
    }
}

TEST_F(AnnualDeclaration, KeepsTheYearAsItWasOnceTheNextOneIsOpen)
{
    const auto changeSites = [](const auto& change) {
        const auto sites = openFile<F_ETA>();
        for (F_ETA& site : records(sites, 1)) {
            change(site);
            ASSERT_TRUE(written(SMODIFIER(sites)));
        }
    };
    changeSites([](F_ETA& site) { site.ET_Adr.CodePostal.clear(); });
    ASSERT_TRUE(openNextMonth());
    changeSites([](F_ETA& site) {
        const bool first = site.ET_Code == "   1";
        if (first)
            site.ET_NIC = "00099"; // it has another since
        else
            site.ET_Adr.Commune = "Marseille"; // it has moved since
        site.ET_Adr.CodePostal = first ? "49100" : "13001";
    });

    F_HST_CONTRAT unnamed; // his contract had no nature until then
    unnamed.SA_Matricule = "0001";
    unnamed.ZR_AC_Entite = TypeHistorique::Contrat;
    unnamed.AC_Date = day(31, 12);
    store(unnamed);

    auto parametres = yearToDeclare();
    parametres.historiqueEtablissements = 1;
    ASSERT_EQ(generate(parametres), 0);
    EXPECT_EQ(all<F_TDU_SALARIE>().size(), 20u);
    EXPECT_EQ(all<F_TDU_BENEFICIAIRE>().size(), 2u);
    const auto left = periodsOf("0018");
    ASSERT_EQ(left.size(), 1u);
    EXPECT_EQ(left[0].NIC, "00021");
    EXPECT_EQ(periodsOf("0001")[0].NIC, "00013");
    EXPECT_EQ(periodsOf("0001")[0].NatureContrat, "01");
    std::vector<QString> codes; // what was missing is taken where it is true of that year
    for (const F_TDU_ETABLISSEMENT& each : all<F_TDU_ETABLISSEMENT>())
        codes.push_back(each.Adresse.CodePostal);
    EXPECT_THAT(codes, ::testing::ElementsAre("49100", ""));
}

TEST_F(AnnualDeclaration, TakesTheAgreementThatThePayslipsName)
{
    const auto agreements = openFile<F_COL>();
    ASSERT_TRUE(hasRecord(SPREMIERE(agreements, 1)));
    agreements->CO_CodeDADSU = "1234";
    ASSERT_TRUE(written(SMODIFIER(agreements)));
    const auto sites = openFile<F_ETA>();
    for (F_ETA& site : records(sites, 1)) {
        site.CO_Convention = agreements->CO_Code;
        ASSERT_TRUE(written(SMODIFIER(sites)));
    }
    const auto fiches = openFile<F_RENSSAL>();
    for (F_RENSSAL& fiche : records(fiches, 1)) {
        fiche.FP_Affectation2_Convention.Convention.clear();
        ASSERT_TRUE(written(SMODIFIER(fiches)));
    }
    ASSERT_EQ(generate(yearToDeclare()), 0);
    for (const F_TDU_PERIODE& period : all<F_TDU_PERIODE>(2))
        EXPECT_EQ(period.Convention, "1234") << period.Matricule.text().toStdString();
}

TEST_F(AnnualDeclaration, TakesAContractWithoutNatureForAPermanentOneUnlessItHasAnEnd)
{
    const auto fiches = openFile<F_RENSSAL>();
    for (F_RENSSAL& fiche : records(fiches, 1)) {
        fiche.FP_Contrat_.Nature.clear();
        fiche.FP_Contrat_.DateFint =
            fiche.SA_Matricule == "0002" ? day(31, 12) : fiche.FP_Societe_.DateDepart.get();
        ASSERT_TRUE(written(SMODIFIER(fiches)));
    }
    ASSERT_EQ(generate(yearToDeclare()), 0);
    EXPECT_EQ(periodsOf("0001").back().NatureContrat, "01");
    EXPECT_EQ(periodsOf("0018").back().NatureContrat, "01") << "he resigned";
    EXPECT_EQ(periodsOf("0002").back().NatureContrat, "");

    for (const auto& [motif, nature] : {std::pair("RUP", "01"), {"FIN", ""}}) {
        for (F_RENSSAL& fiche : records(fiches, 1)) {
            if (fiche.SA_Matricule != "0018")
                continue;
            fiche.FP_Societe_.MotifDepart = motif;
            ASSERT_TRUE(written(SMODIFIER(fiches)));
        }
        ASSERT_EQ(generate(yearToDeclare()), 0);
        EXPECT_EQ(periodsOf("0018").back().NatureContrat, nature) << motif;
    }
}

// His record gives the days of his year, and his contract the hours of his month.
TEST_F(AnnualDeclaration, ComparesTheHoursOfPartTimeThoughAForfaitCountsDays)
{
    constexpr Byte forfait = 4;
    constexpr Byte tempsPartiel = 1;
    const auto fiches = openFile<F_RENSSAL>();
    for (F_RENSSAL& fiche : records(fiches, 1)) {
        fiche.FP_ModaliteDeLActivite = forfait;
        fiche.FP_InfosDADSU_.CaractActivite = tempsPartiel;
        fiche.FP_DadsCRC_.DureeNombre = Operand::ofValue(174);
        ASSERT_TRUE(written(SMODIFIER(fiches)));
    }
    const auto sites = openFile<F_ETA>();
    for (F_ETA& site : records(sites, 1)) {
        site.ET_HeureCollectif = Operand::ofValue(200);
        ASSERT_TRUE(written(SMODIFIER(sites)));
    }
    const std::vector<RecordNumber> one = only("0001");
    auto parametres = yearToDeclare();
    parametres.salaries = &one;
    ASSERT_EQ(generate(parametres), 0);
    EXPECT_EQ(periodsOf("0001").back().TauxTravailPartiel, 7583); // 151.67 hours of 200
}

TEST_F(AnnualDeclaration, NamesAYearOfDaysOnceItIsChosen)
{
    constexpr Byte forfait = 4, usual = 25;
    const auto fiches = openFile<F_RENSSAL>();
    for (const auto& [modalite, activite] : {std::pair(forfait, "10"), {usual, "01"}}) {
        for (F_RENSSAL& fiche : records(fiches, 1)) {
            changeModaliteDeLActivite(fiche, modalite);
            ASSERT_TRUE(written(SMODIFIER(fiches)));
        }
        ASSERT_EQ(generate(yearToDeclare()), 0);
        EXPECT_EQ(periodsOf("0001").back().Activite, activite);
    }
}

TEST_F(AnnualDeclaration, IsCopiedWholeToBeCorrected)
{
    ASSERT_EQ(generate(yearToDeclare()), 0);
    const auto counts = [this] {
        return std::vector{all<F_TDU_SALARIE>().size(),      all<F_TDU_PERIODE>().size(),
                           all<F_TDU_ORGANISME>().size(),    all<F_TDU_BASEPREV>().size(),
                           all<F_TDU_HONORAIRE>().size(),    all<F_TDU_EVENEMENT>().size(),
                           all<F_TDU_ETABLISSEMENT>().size()};
    };
    auto twice = counts();
    const int first = all<F_TDU_DECLARATION>()[0].IdDeclaration;
    ASSERT_TRUE(rectifieDeclaration(das, first));
    std::ranges::transform(twice, twice.begin(), [](std::size_t count) { return 2 * count; });
    EXPECT_EQ(counts(), twice);
    EXPECT_EQ(all<F_TDU_ENTETE>().back().TypeDeclaration, "53");
    ASSERT_TRUE(deleteDeclaration(das, first));
    EXPECT_EQ(all<F_TDU_SALARIE>().size(), 20u);
}

TEST_F(AnnualDeclaration, OfEachKindHoldsWhoItConcerns)
{
    struct Kind {
        int choix;
        int sousType;
        FamilleDADSU famille;
        std::size_t employees;
        std::size_t beneficiaries;
    };
    const Kind kinds[] = {
        {1, 0, FamilleDADSU::Annuelle, 20, 2},  {2, 0, FamilleDADSU::Annuelle, 20, 0},
        {5, 0, FamilleDADSU::Annuelle, 20, 0},  {6, 0, FamilleDADSU::Annuelle, 20, 0},
        {11, 0, FamilleDADSU::Annuelle, 0, 2},  {0, sousTypeNeant, FamilleDADSU::Annuelle, 0, 0},
        {0, 0, FamilleDADSU::Mensuelle, 19, 0}, {0, 0, FamilleDADSU::Assurances, 0, 0}};
    for (const Kind& kind : kinds) {
        SCOPED_TRACE(kind.choix * 100 + int(kind.famille) * 10 + kind.sousType);
        auto parametres = yearToDeclare();
        parametres.choix = Byte(kind.choix);
        parametres.sousType = Byte(kind.sousType);
        parametres.famille = kind.famille;
        if (kind.famille == FamilleDADSU::Mensuelle)
            parametres.debut = day(1, 12);
        ASSERT_EQ(generate(parametres), 0);
        EXPECT_EQ(all<F_TDU_SALARIE>().size(), kind.employees);
        EXPECT_EQ(all<F_TDU_BENEFICIAIRE>().size(), kind.beneficiaries);
        const int id = all<F_TDU_DECLARATION>().at(0).IdDeclaration;
        EXPECT_TRUE(checkDeclaration(das, id).lu);
        ASSERT_TRUE(deleteDeclaration(das, id));
    }
}

TEST_F(AnnualDeclaration, TakesInWhoWasLeftOut)
{
    auto parametres = yearToDeclare();
    const std::vector<RecordNumber> one = only("0001");
    parametres.salaries = &one;
    ASSERT_EQ(generate(parametres), 0);
    parametres.declaration = all<F_TDU_DECLARATION>().back().IdDeclaration;
    EnsembleMarques again;
    parametres.salaries = nullptr;
    parametres.aRefaire = &again;
    ASSERT_EQ(generate(parametres), 0);
    EXPECT_EQ(all<F_TDU_SALARIE>().size(), 20u);
    EXPECT_TRUE(again.count() == 1 && again.contains(one[0]));
    // Their amounts are typed.
    const auto added = periodsOf("0002");
    ASSERT_EQ(added.size(), 1u);
    EXPECT_EQ(added[0].BaseBrute, 0);
    EXPECT_EQ(added[0].CodePCS, "372c");
}

TEST(AnnualDeclarationModule, JoinsTheCompanyThatIsOpen)
{
    RecordedInteraction user;
    install({.folder = "produit", .administratorPassword = [] { return QString(); }});
    provideSample(SampleCompany::Annual);
    Workstation workstation;
    ASSERT_TRUE(workstation.admit(UserSession::open(*findUser(codeAdministrateur))));
    ASSERT_EQ(workstation.openCompany(sampleCompanyPath(SampleCompany::Annual)),
              Workstation::Opening::Done);
    auto parametres = yearToDeclare();
    for (int run = 0; run < 3; ++run) {
        const Module module(librairieDADSU);
        ASSERT_TRUE(module);
        EXPECT_EQ(module.entry<GenerationDADSU_t>("GenerationDADSU")(&parametres, nullptr, ""), 0);
    }
    const BaseDADSU das(GSOC_CheminBase());
    EXPECT_TRUE(hasRecord(SPREMIERE(das.fichier<F_TDU_SALARIE>(), 1)));

    // The program still saves.
    const auto salaries = openFile<F_SAL>();
    ASSERT_TRUE(hasRecord(SPREMIERE(salaries, 1)));
    salaries->SA_Prenom = "Solange";
    EXPECT_TRUE(written(SMODIFIER(salaries)));
}

} // namespace
} // namespace ravo::test
