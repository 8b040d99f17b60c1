// The sample company's year 2026 prepared for the DAS, against its payslips.
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/records/F_DAS.h"
#include "core/datamodel/records/F_DAS0.h"
#include "core/datamodel/records/F_DAS2.h"
#include "core/datamodel/records/F_DASHONO.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/records/F_HONO.h"
#include "core/datamodel/records/F_HST_INFOSSOCIETE.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/entry/batch_calculation.h"
#include "core/runtime/calendar.h"
#include "features/das/rules/crc_preparation.h"
#include "features/das/rules/das_amounts.h"
#include "features/das/rules/das_preparation.h"
#include "support/core/recorded_interaction.h"
#include "support/database/read_faults.h"
#include "support/database/write_faults.h"
#include "support/sample/sample_fixture.h"

#include <gmock/gmock.h>

namespace ravo::test {
namespace {

enum Paid { Gross, Capped, Csg, TaxableNet, Benefits, Overtime, Expenses, Tax, Hours, Kinds };
using Person = std::pair<QString, QString>; // his number and the establishment

// Straight from the history of the payslips.
std::map<Person, std::array<double, Kinds>> paidInTheYear()
{
    std::map<std::tuple<int, int, int>, Person> payslips;
    for (const F_HAFF& each : records(openFile<F_HAFF>(), 1))
        payslips[{each.SA_No_Salarie, each.HA_Date, each.HA_TypeDuBulletin}] = {
            each.SA_Matricule, each.ET_Etablissement};
    std::map<Person, std::array<double, Kinds>> paid;
    const auto add = [&](int salarie, int date, int type, const std::map<int, Paid>& kinds,
                         int number, double value) {
        if (const auto kind = kinds.find(number); kind != kinds.end())
            paid[payslips.at({salarie, date, type})][kind->second] += value;
    };
    for (const F_HCUM& h : records(openFile<F_HCUM>(), 1))
        add(h.SA_No_Salarie, h.HU_Date, h.HU_TypeDuBulletin,
            {{Cumul::Brut, Gross},
             {Cumul::NetImposable, TaxableNet},
             {Cumul::AvantagesEnNature, Benefits},
             {86, Hours}},
            h.HU_Constante, h.HU_ValeurCumul);
    for (const F_HCOT& h : records(openFile<F_HCOT>(), 1))
        add(h.SA_No_Salarie, h.HC_Date, h.HC_TypeDuBulletin,
            {{2200, Capped}, {7100, Csg}, {7120, Csg}}, h.HC_Rubrique, h.HC_Base);
    for (const F_HBNS& h : records(openFile<F_HBNS>(), 1))
        add(h.SA_No_Salarie, h.HB_Date, h.HB_TypeDuBulletin,
            {{200, Overtime}, {210, Overtime}, {8100, Expenses}, {8700, Tax}}, h.HB_Rubrique,
            h.HB_Montant);
    return paid;
}

class DasPreparation : public ::testing::Test {
protected:
    template <DictionaryRecord R>
    static std::vector<R> all()
    {
        std::vector<R> found;
        for (const R& record : records(openFile<R>(), 1))
            found.push_back(record);
        return found;
    }

    RecordedInteraction user;
    const OpenSample sample{SampleCompany::Annual};
};

// The sample's payslips withhold none.
void withholdTax()
{
    const auto lines = openFile<F_HBNS>();
    for (F_HBNS& line : records(lines, 1)) {
        if (line.HB_Rubrique != 8700)
            continue;
        line.HB_Montant = 10.37 + line.SA_No_Salarie;
        ASSERT_TRUE(written(SMODIFIER(lines)));
    }
}

// To the cent, then rounded once to the euro. Months that another program paid come without the
// cumul of the benefits in kind.
TEST_F(DasPreparation, DeclaresWhatThePayslipsPaid)
{
    withholdTax();
    const auto paid = paidInTheYear();
    const auto history = openFile<F_HCUM>();
    for (const F_HCUM& each : records(history, 1)) {
        EXPECT_TRUE(each.HU_Constante != Cumul::AvantagesEnNature || written(SDETRUIRE(history)));
    }
    ASSERT_EQ(DAS_X2_PrepareDeclaration({.deposant = "   1"}).issue, BilanDAS::Preparee);
    std::map<Person, F_DAS> declared;
    for (const F_DAS& das : all<F_DAS>())
        EXPECT_TRUE(declared.insert({{das.SA_Matricule, das.ET_Etablissement}, das}).second);
    ASSERT_EQ(declared.size(), paid.size());
    const auto amountsOf = [](const F_DAS& d) {
        return std::array<double, Kinds>{d.DS_Assiette,
                                         d.DS_BaseDAS,
                                         d.DS_BaseCsg,
                                         d.DS_Deduites,
                                         d.DS_VAvantagesNature,
                                         d.DS_RemunerationHSEtHCExo,
                                         d.DS_FraisProfessionnels,
                                         d.DS_RetenueSource,
                                         d.DS_HeureSalarie};
    };
    const std::vector<F_RUB> items = all<F_RUB>();
    const F_DAS0 parametres = all<F_DAS0>().at(0);
    const Periode year = DAS_X2_PeriodeDeclaration();
    FileOwner owner;
    HistoriqueDePaie paie;
    std::array<int, Kinds> seen{};
    for (const auto& [person, sums] : paid) {
        const F_DAS& d = declared.at(person);
        const auto salarie = openFile<F_SAL>();
        ASSERT_TRUE(found(ChercheSalarie(salarie, person.first)));
        paie.read(*salarie, year);
        F_DAS unrounded;
        DAS_X2_CumuleRubriquesSalarie(
            unrounded,
            {owner, paie, year,
             [&](const F_HAFF& a) { return a.ET_Etablissement == person.second; }},
            items, parametres);
        const auto exact = amountsOf(unrounded);
        const auto whole = amountsOf(d);
        for (int kind = 0; kind < Kinds; ++kind) {
            EXPECT_NEAR(exact[kind], sums[kind], 0.001)
                << person.first.toStdString() << ", amount " << kind;
            EXPECT_EQ(whole[kind], kind == Hours ? exact[kind] : std::round(exact[kind]));
            seen[kind] += sums[kind] != 0;
        }
        EXPECT_EQ(d.DS_NAvantagesNature, QString(sums[Benefits] != 0 ? "V" : ""));
    }
    EXPECT_THAT(seen, ::testing::Each(::testing::Gt(0)));
}

// July has 161 of his hours, and his contract pays 151.67 in each month.
TEST_F(DasPreparation, CountsNoHourOfAMonthThatHeWasAwayFor)
{
    constexpr int ofIllness = 101;
    const auto hours = [&] {
        EXPECT_EQ(DAS_X2_PrepareDeclaration({.deposant = "   1"}).issue, BilanDAS::Preparee);
        const std::vector<F_DAS> declared = all<F_DAS>();
        return std::ranges::find(declared, "0001", &F_DAS::SA_Matricule)->DS_HeureSalarie.get();
    };
    const double whole = hours();
    F_HCUM absence;
    for (const F_HCUM& each : all<F_HCUM>()) {
        if (each.SA_Matricule == "0001" && each.HU_Date == JourDepuisDate(31, 7, 2026))
            absence = each;
    }
    for (const int cumul : {ofIllness, Cumul::HeuresAbsence}) {
        absence.HU_Constante = cumul;
        absence.HU_ValeurCumul = 161;
        const auto history = openFile<F_HCUM>();
        *history = absence;
        ASSERT_TRUE(written(SCREER(history)));
    }
    EXPECT_NEAR(hours(), whole - 151.67, 1);
}

// Hours that were typed leave out his paid leave, which the payslip adds.
TEST_F(DasPreparation, DeclaresTheHoursThatThePayslipsTotal)
{
    constexpr double ofLeave = 9.5;
    const auto hours = [] {
        EXPECT_EQ(DAS_X2_PrepareDeclaration({.deposant = "   1"}).issue, BilanDAS::Preparee);
        const std::vector<F_DAS> declared = all<F_DAS>();
        return std::ranges::find(declared, "0001", &F_DAS::SA_Matricule)->DS_HeureSalarie.get();
    };
    const double before = hours();
    const auto history = openFile<F_HCUM>();
    int changed = 0;
    for ([[maybe_unused]] const F_HCUM& each : records(history, 1)) {
        if (history->SA_Matricule != "0001" || history->HU_Constante != Cumul::HeuresPeriode ||
            history->HU_Date != JourDepuisDate(31, 7, 2026))
            continue;
        history->HU_ValeurCumul -= ofLeave;
        ASSERT_TRUE(written(SMODIFIER(history)));
        ++changed;
    }
    ASSERT_EQ(changed, 1);
    EXPECT_DOUBLE_EQ(hours(), before);
}

TEST_F(DasPreparation, FollowsWhoCameWentAndMoved)
{
    ASSERT_EQ(DAS_X2_PrepareDeclaration({.deposant = "   1"}).issue, BilanDAS::Preparee);
    std::map<QString, std::vector<Periode>> stays;
    for (const F_DAS& das : all<F_DAS>())
        stays[das.SA_Matricule].push_back({das.DS_PeriodeDebutDas1, das.DS_PeriodeFinDas1});
    const auto day = [](int jour, int mois) { return JourDepuisDate(jour, mois, 2026); };
    EXPECT_EQ(stays["0018"], (std::vector<Periode>{{day(1, 1), day(31, 1)}}));
    EXPECT_EQ(stays["0020"], (std::vector<Periode>{{day(2, 2), day(31, 12)}}));
    ASSERT_EQ(stays["0015"].size(), 2u);
    std::ranges::sort(stays["0015"], {}, &Periode::debut);
    EXPECT_EQ(stays["0015"][0].debut, day(1, 1));
    EXPECT_EQ(stays["0015"][1].debut, addDays(stays["0015"][0].fin, 1));
    EXPECT_EQ(stays["0015"][1].fin, day(31, 12));

    int present = 0;
    int inMarch = 0;
    double risk = 0;
    for (const F_DAS2& site : all<F_DAS2>()) {
        present += site.DE_Effectifs;
        inMarch += site.DE_Code_[0].Trimestre1;
        risk += site.DE_Code_[0].BaseDAS2;
        EXPECT_EQ(bool(site.DE_Deposant), site.ET_Code == "   1");
    }
    EXPECT_EQ(present, 19); // all but 0018
    EXPECT_EQ(inMarch, 19);
    double gross = 0;
    for (const auto& [person, sums] : paidInTheYear())
        gross += sums[Gross];
    EXPECT_NEAR(risk, gross, 1);

    std::map<QString, double> fees;
    for (const F_DASHONO& each : all<F_DASHONO>())
        fees[each.BN_Beneficiaire] +=
            each.DH_AutreRemuneration + each.DH_Vacations + each.DH_Commissions + each.DH_Indemnite;
    EXPECT_EQ(fees.size(), 2u);
}

TEST_F(DasPreparation, GivesBothStaysOfWhoCameBack)
{
    const auto day = [](int jour, int mois) { return JourDepuisDate(jour, mois, 2026); };
    const auto payslips = openFile<F_HAFF>();
    for (F_HAFF& payslip : records(payslips, 1)) {
        // He moved for three months.
        if (payslip.SA_Matricule == "0001" && payslip.HA_Date > day(1, 3) &&
            payslip.HA_Date < day(1, 6)) {
            payslip.ET_Etablissement = "   2";
            ASSERT_TRUE(written(SMODIFIER(payslips)));
        }
    }
    const auto fiches = openFile<F_RENSSAL>();
    for (F_RENSSAL& fiche : records(fiches, 1)) {
        // His return is in his hiring date alone.
        if (fiche.SA_Matricule == "0002") {
            fiche.FP_Societe_.DateDEmbauche = day(7, 4);
            fiche.FP_DAS_.DateSortie_1 = day(20, 2);
            ASSERT_TRUE(written(SMODIFIER(fiches)));
        }
    }
    ASSERT_EQ(DAS_X2_PrepareDeclaration({.deposant = "   1"}).issue, BilanDAS::Preparee);
    std::map<std::pair<QString, QString>, std::vector<Periode>> stays;
    for (const F_DAS& das : all<F_DAS>())
        stays[{das.SA_Matricule, das.ET_Etablissement.text().trimmed()}] = {
            {das.DS_PeriodeDebutDas1, das.DS_PeriodeFinDas1},
            {das.DS_PeriodeDebutDas2, das.DS_PeriodeFinDas2}};
    using Stays = std::vector<Periode>;
    EXPECT_EQ((stays[{"0001", "1"}]), (Stays{{day(1, 1), day(28, 2)}, {day(1, 6), day(31, 12)}}));
    EXPECT_EQ((stays[{"0001", "2"}]), (Stays{{day(1, 3), day(31, 5)}, {}}));
    EXPECT_EQ((stays[{"0002", "1"}]), (Stays{{day(1, 1), day(20, 2)}, {day(7, 4), day(31, 12)}}));
}

// The first one is in the record of the declaration, the second in the histories.
TEST_F(DasPreparation, TheLaterStaysOfWhoCameThreeTimesAreOne)
{
    const auto day = [](int jour, int mois) { return JourDepuisDate(jour, mois, 2026); };
    const auto fiches = openFile<F_RENSSAL>();
    ASSERT_TRUE(hasRecord(SPREMIERE(fiches, 1)));
    F_RENSSAL fiche = *fiches;
    const auto history = openFile<F_HST_INFOSSOCIETE>();
    HST_PrepareCleInfosSociete(history, fiche.SA_Matricule, day(31, 3));
    history->AI_Societe_.DateDEmbauche = day(10, 2);
    history->AI_Societe_.DateDepart = day(11, 2);
    ASSERT_TRUE(written(SCREER(history)));
    fiche.FP_DAS_ = {};
    fiche.FP_DAS_.DateEntree_1 = day(12, 1);
    fiche.FP_DAS_.DateSortie_1 = day(16, 1);
    fiche.FP_Societe_.DateDEmbauche = day(13, 4);
    fiche.FP_Societe_.DateDepart = day(16, 4);
    const PresenceDAS stays = DAS_X2_Presence(fiche, {day(1, 1), day(31, 12)});
    EXPECT_EQ(stays.premiere, (Periode{day(12, 1), day(16, 1)}));
    EXPECT_EQ(stays.seconde, (Periode{day(10, 2), day(16, 4)}));
}

// The calculated payslips of the open month are declared with those closed, and the user is told.
TEST_F(DasPreparation, CountsTheStaffOfEachRiskOnceInAQuarter)
{
    const auto fiches = openFile<F_RENSSAL>();
    ASSERT_TRUE(hasRecord(SPREMIERE(fiches, 1)));
    constexpr std::array<Byte, 12> groups = {2, 2, 3, 2, 3, 2, 2, 3, 4, 4, 0, 4};
    std::ranges::copy(groups, fiches->FP_Salaire_.Effectifs.begin());
    ASSERT_TRUE(written(SMODIFIER(fiches)));
    ASSERT_EQ(DAS_X2_PrepareDeclaration({.deposant = "   1"}).issue, BilanDAS::Preparee);
    constexpr int counted[3][4] = {{1, 1, 1, 0}, {0, 1, 1, 0}, {0, 0, 1, 1}}; // groups 2 to 4
    for (int group = 2; group <= 4; ++group) {
        std::array<int, 4> staff{};
        for (const F_DAS2& site : all<F_DAS2>()) {
            const auto& code = site.DE_Code_[group - 1];
            const std::array<int, 4> quarters = {code.Trimestre1, code.Trimestre2, code.Trimestre3,
                                                 code.Trimestre4};
            std::ranges::transform(staff, quarters, staff.begin(), std::plus());
        }
        EXPECT_TRUE(std::ranges::equal(staff, counted[group - 2])) << group;
    }
}

// The opening of a year keeps the fees of the one that ends, for its declarations.
TEST_F(DasPreparation, LeavesOutTheFeesOfAnotherYearAndAsksForTheDateOfTheOthers)
{
    std::vector<RemarqueDAS> remarks;
    const auto declared = [&] {
        const DemandeDAS demande{
            .partie = PartieDAS::Honoraires,
            .deposant = "   1",
            .remarque = [&](RemarqueDAS remark, const QString&) { remarks.push_back(remark); }};
        EXPECT_EQ(DAS_X2_PrepareDeclaration(demande).issue, BilanDAS::Preparee);
        std::vector<F_DASHONO> fees = all<F_DASHONO>();
        for (F_DASHONO& each : fees)
            each.NoEnreg = 0;
        return fees;
    };
    const std::vector<F_DASHONO> before = declared();
    ASSERT_FALSE(before.empty());
    const auto fees = openFile<F_HONO>();
    ASSERT_TRUE(hasRecord(SPREMIERE(fees, 1)));
    fees->HO_DateHonoraire = JourDepuisDate(15, 12, 2025);
    ASSERT_TRUE(written(SCREER(fees)));
    fees->HO_DateHonoraire = 0;
    ASSERT_TRUE(written(SCREER(fees)));
    EXPECT_EQ(declared(), before);
    EXPECT_EQ(remarks,
              (std::vector{RemarqueDAS::HonorairesHorsAnnee, RemarqueDAS::HonorairesSansDate}));
}

// The base of the accident risk, whose contribution they are free of.
TEST_F(DasPreparation, LeavesApprenticesOutOfTheAccidentBase)
{
    const auto base = [this](const char* contract) {
        const auto fiches = openFile<F_RENSSAL>();
        EXPECT_TRUE(hasRecord(SPREMIERE(fiches, 1)));
        fiches->FP_Contrat_.Nature = contract;
        EXPECT_TRUE(written(SMODIFIER(fiches)));
        EXPECT_EQ(DAS_X2_PrepareDeclaration({.deposant = "   1"}).issue, BilanDAS::Preparee);
        double sum = 0;
        for (const F_DAS2& site : all<F_DAS2>())
            sum += site.DE_Code_[0].BaseDAS2;
        return sum;
    };
    const double apprentice = base("APPRENTI");
    EXPECT_LT(apprentice, base("CDI"));
    EXPECT_EQ(apprentice, base("CAP")); // as older plans call them
}

// As an apprentice's in a small company, whose payslips have the line without any rate.
TEST_F(DasPreparation, LeavesPayThatOwesNothingOutOfTheTrainingBase)
{
    constexpr int training = 4300;
    const auto base = [] {
        EXPECT_EQ(DAS_X2_PrepareDeclaration({.deposant = "   1"}).issue, BilanDAS::Preparee);
        double sum = 0;
        for (const F_DAS2& site : all<F_DAS2>())
            sum += site.DE_BaseImposable_FPC_Moins10;
        return sum;
    };
    const double whole = base();
    double exempt = 0;
    const auto lines = openFile<F_HCOT>();
    for (const F_HCOT& line : records(lines, 1)) {
        if (line.HC_Rubrique != training || line.SA_Matricule != "0001")
            continue;
        exempt += line.HC_Base;
        lines->HC_Taux_Patronal = lines->HC_Montant_Patronal = 0;
        ASSERT_TRUE(written(SMODIFIER(lines)));
    }
    EXPECT_GT(exempt, 0);
    EXPECT_NEAR(base(), whole - exempt, 1);
}

TEST(DasOfAnOpenMonth, HoldsItsCalculatedPayslips)
{
    RecordedInteraction user;
    const OpenSample sample;
    int uncalculated = 0;
    const auto declaredHours = [&uncalculated] {
        std::vector<RemarqueDAS> remarks;
        EXPECT_EQ(DAS_X2_PrepareDeclaration(
                      {.deposant = "   1",
                       .remarque = [&](RemarqueDAS remark,
                                       const QString&) { remarks.push_back(remark); }})
                      .issue,
                  BilanDAS::Preparee);
        EXPECT_THAT(remarks, ::testing::Contains(RemarqueDAS::MoisOuvert));
        uncalculated = int(std::ranges::count(remarks, RemarqueDAS::NonCalcule));
        int forThePensionFund = 0;
        CRC_X_LancePreparation(
            {.caisse = 2, .nonCalcule = [&](const QString&) { ++forThePensionFund; }});
        EXPECT_EQ(forThePensionFund, uncalculated);
        const auto das = openFile<F_DAS>();
        DAS_PrepareCleMatricule(das, "0001");
        constexpr int byMatricule = 4;
        EXPECT_TRUE(found(SCHERCHER(das, byMatricule)));
        return das->DS_HeureSalarie.get();
    };
    const double january = declaredHours();
    EXPECT_GT(january, 100);
    EXPECT_GT(uncalculated, 15); // each is named
    FileOwner owner;
    ContexteLot lot;
    CalculParLot calcul(owner, lot);
    for ([[maybe_unused]] const F_SAL& each : records(owner.files().add<F_SAL>(), 1))
        calcul.BCAL_G_CalculeSalarie();
    ASSERT_GT(calcul.finish().calcules, 15);
    EXPECT_GT(declaredHours(), january + 100);
    EXPECT_EQ(uncalculated, 0);
}

TEST_F(DasPreparation, ReplacesTheEarlierOneWholeOrNotAtAll)
{
    ASSERT_EQ(DAS_X2_PrepareDeclaration({.deposant = "   1"}).issue, BilanDAS::Preparee);
    const auto employees = openFile<F_DAS>();
    ASSERT_TRUE(hasRecord(SPREMIERE(employees, 1)));
    employees->DS_Assiette = 12345;
    ASSERT_TRUE(written(SMODIFIER(employees)));
    const auto before = all<F_DAS>();

    int reached = 0;
    const auto stopped = [&](const F_SAL&, int total) { return ++reached < total; };
    EXPECT_EQ(DAS_X2_PrepareDeclaration({.deposant = "   2", .avance = stopped}).issue,
              BilanDAS::Interrompue);
    EXPECT_EQ(all<F_DAS>(), before);

    // Another part leaves the employees alone.
    ASSERT_EQ(
        DAS_X2_PrepareDeclaration({.partie = PartieDAS::Honoraires, .deposant = "   1"}).issue,
        BilanDAS::Preparee);
    EXPECT_EQ(all<F_DAS>(), before);

    for (const PartieDAS part : {PartieDAS::Honoraires, PartieDAS::Salaries}) {
        const auto fees = all<F_DASHONO>();
        const int writes = failEachWrite(
            [part] {
                return DAS_X2_PrepareDeclaration({.partie = part, .deposant = "   2"}).issue ==
                       BilanDAS::Preparee;
            },
            [&] {
                EXPECT_EQ(all<F_DASHONO>(), fees);
                EXPECT_EQ(all<F_DAS>(), before);
            });
        EXPECT_GT(writes, part == PartieDAS::Salaries ? 40 : 4);
    }

    const auto prepareFees = [] {
        return DAS_X2_PrepareDeclaration({.partie = PartieDAS::Honoraires, .deposant = "   2"})
                   .issue == BilanDAS::Preparee;
    };
    auto fees = all<F_DASHONO>();
    const auto unchanged = [&] { EXPECT_TRUE(all<F_DASHONO>() == fees); };
    EXPECT_GT(killAtEachWrite(prepareFees, unchanged), 4);
    fees = all<F_DASHONO>();
    EXPECT_GT(failEachRead(prepareFees, unchanged), 4);
}

} // namespace
} // namespace ravo::test
