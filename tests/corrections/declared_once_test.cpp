// What is declared to the funds over a year is what the payslips owe them, in whatever order the
// periods are computed: each line of the table below is a way through the year, and is played for
// each periodicity of a fund. A new way is one line.
#include "corrected_company.h"

#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/paid_here.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/helpers/quarters.h"
#include "core/datamodel/histories/histories.h"
#include "core/datamodel/records/F_CRC.h"
#include "core/datamodel/records/F_DAS.h"
#include "core/datamodel/records/F_DUCS2.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/datamodel/records/F_HST_CHANGEMENT.h"
#include "core/datamodel/records/F_HST_ETABLISSEMENT.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/entry/batch_calculation.h"
#include "core/payroll/periods/history_purge.h"
#include "core/payroll/periods/period_closing.h"
#include "core/payroll/periods/period_opening.h"
#include "features/dadsu/rules/annual_company.h"
#include "features/dadsu/rules/records/F_TDU_PERIODE.h"
#include "features/das/rules/crc_preparation.h"
#include "features/das/rules/das_preparation.h"
#include "features/ducs/rules/ducs_annual.h"
#include "features/ducs/rules/ducs_output.h"
#include "features/ducs/rules/ducs_payments.h"
#include "features/ducs/rules/ducs_records.h"
#include "features/ducs/rules/ducs_tables.h"
#include "support/core/recorded_interaction.h"
#include "support/payroll/mark_printed.h"
#include "support/sample/sample_fixture.h"

#include <QScopedValueRollback>
#include <gmock/gmock.h>

#include <random>

namespace ravo::test {
namespace {

constexpr int moisParAn = 12;

AccordDUCS accord; // of whoever is asked before a declaration that was handed out changes

void declare(GenreDUCS genre, int month, const std::function<void(PlageDUCS&)>& restrict = {})
{
    const int months = genre == GenreDUCS::Annee ? moisParAn : genre == GenreDUCS::Mois ? 1 : 3;
    OptionsDUCS options{.plage = PlageDUCS::entiere(),
                        .genre = genre,
                        .periode = periodOfMonths(month, 2026, months)};
    if (restrict)
        restrict(options.plage);
    EXPECT_NE(DUCS_E_LanceCalcul(options, {}, accord).issue, BilanDUCS::Echec);
}

using Step = std::function<void(int periodicite)>;

Step month(int number)
{
    return [=](int) { declare(GenreDUCS::Mois, number); };
}
Step months(int first, int last)
{
    return [=](int) {
        for (int number = first; number <= last; ++number)
            declare(GenreDUCS::Mois, number);
    };
}
Step quarter(int number)
{
    return [=](int) { declare(GenreDUCS::Trimestre, 3 * number - 2); };
}
Step year()
{
    return [](int) { declare(GenreDUCS::Annee, 1); };
}
// The periods of the fund itself that end within these months.
Step usual(int first = 1, int last = moisParAn)
{
    return [=](int periodicite) {
        const GenreDUCS genre = genreDePeriodicite(periodicite);
        const int length = genre == GenreDUCS::Annee ? moisParAn : genre == GenreDUCS::Mois ? 1 : 3;
        for (int start = 1; start <= moisParAn; start += length) {
            if (start + length - 1 >= first && start + length - 1 <= last)
                declare(genre, start);
        }
    };
}
Step inParts()
{
    return [](int periodicite) {
        const GenreDUCS genre = genreDePeriodicite(periodicite);
        for (int fund = 1; fund <= 4; ++fund) {
            const int length = genre == GenreDUCS::Annee  ? moisParAn
                               : genre == GenreDUCS::Mois ? 1
                                                          : 3;
            for (int start = 1; start <= moisParAn; start += length) {
                for (const char* site : {"   1", "   2"}) {
                    declare(genre, start, [=](PlageDUCS& plage) {
                        plage.premiereCaisse = plage.derniereCaisse = Int16(fund);
                        plage.premierEtablissement = plage.dernierEtablissement = site;
                    });
                }
            }
        }
    };
}
// A tenth more on every payslip of that month.
Step corrected(int number)
{
    return [=](int) {
        const auto raise = [=]<typename R>(Day R::*date, const auto& amounts) {
            const Periode periode = periodOfMonths(number, 2026, 1);
            const auto lines = openFile<R>();
            for (R& line : records(lines, 1)) {
                if (line.*date < periode.debut || line.*date > periode.fin)
                    continue;
                for (Real* amount : amounts(line))
                    *amount = *amount * 1.1;
                ASSERT_TRUE(written(SMODIFIER(lines)));
            }
        };
        raise(&F_HCOT::HC_Date, [](F_HCOT& line) {
            return std::array{&line.HC_Base, &line.HC_.ValeurBase, &line.HC_Montant_Salarial,
                              &line.HC_Montant_Patronal};
        });
        raise(&F_HCUM::HU_Date, [](F_HCUM& line) { return std::array{&line.HU_ValeurCumul}; });
    };
}
Step moved(int first, int last)
{
    return [=](int) {
        const Periode periode = periodOfMonths(first, 2026, last - first + 1);
        const auto places = openFile<F_HAFF>();
        for (F_HAFF& place : records(places, 1)) {
            if (place.HA_Date < periode.debut || place.HA_Date > periode.fin)
                continue;
            place.ET_Etablissement = "   1";
            ASSERT_TRUE(written(SMODIFIER(places)));
        }
    };
}
// Runs that nobody would make, in an order that is the same in each test.
Step anything(unsigned seed)
{
    return [=](int periodicite) {
        std::mt19937 random(seed);
        const auto upTo = [&random](int limit) { return 1 + int(random() % unsigned(limit)); };
        for (int run = 0; run < 12; ++run) {
            const int kind = upTo(9);
            (kind == 9  ? year()
             : kind > 6 ? quarter(upTo(4))
                        : month(upTo(moisParAn)))(periodicite);
        }
    };
}

struct Way {
    const char* name;
    std::vector<Step> steps;
    bool leavesASite = false; // after it was declared
};

const Way ways[] = {
    {"in order", {usual()}},
    {"each period twice", {usual(), usual()}},
    {"the last quarter for all the funds", {usual(), quarter(4)}},
    {"then December", {usual(), quarter(4), month(12)}},
    {"December for all the funds", {usual(), month(12)}},
    {"the last quarter by months", {months(1, 9), month(10), month(11), month(12)}},
    {"two months of it, and then the usual", {usual(1, 9), month(10), month(11), usual(10)}},
    {"an earlier month again", {usual(), month(5)}},
    {"an earlier quarter again", {usual(), quarter(2)}},
    {"a month late", {usual(1, 4), usual(6), month(5)}},
    {"the first quarter late", {usual(4), quarter(1)}},
    {"months, quarters, then the year", {months(1, 12), quarter(2), quarter(4), year()}},
    {"the year, quarters, then months", {year(), quarter(4), quarter(2), months(1, 12)}},
    {"the year at the end", {usual(), year(), month(12)}},
    {"fund by fund and site by site", {inParts()}},
    {"in parts after the whole", {usual(), inParts()}},
    {"a corrected payslip, declared again", {usual(), corrected(5), month(5)}},
    {"one of the last month", {usual(), corrected(12), usual(12)}},
    {"corrected between a month and its quarter", {month(5), corrected(5), usual(), month(5)}},
    {"the payslips of a site go to the other", {usual(), moved(1, 12), usual()}, true},
    {"those of a quarter", {usual(), moved(10, 12), usual()}, true},
    {"before anything of it is declared", {usual(1, 9), moved(10, 12), usual(10)}},
    {"anything, then the usual", {anything(1), usual()}},
    {"anything else", {anything(2), usual()}},
    {"anything, and the year", {anything(3), year()}},
    {"the usual, then anything", {usual(), anything(4)}},
};

double owed(const Periode& periode = periodOfMonths(1, 2026, moisParAn))
{
    const TablesDUCS tables;
    std::set<int> contributions;
    for (const F_RUB& item : tables.cotisations)
        contributions.insert(item.RU_Rubrique);
    double sum = 0;
    for (const F_HCOT& line : records(openFile<F_HCOT>(), 1)) {
        if (contributions.contains(line.HC_Rubrique) && line.HC_Date >= periode.debut &&
            line.HC_Date <= periode.fin)
            sum += line.HC_Montant_Salarial + line.HC_Montant_Patronal;
    }
    return sum;
}

double toPay()
{
    double sum = 0;
    for (const F_DUCS1& declaration : records(openFile<F_DUCS1>(), 1))
        sum += declaration.D1_MontantAPayer;
    return sum;
}

// What the declarations of the whole year hold.
double summedUp()
{
    double sum = 0;
    for (const F_DUCS2& line : records(openFile<F_DUCS2>(), 1))
        sum += line.D2_Trimestre == 0 ? line.D2_Montant.get() : 0;
    return sum;
}

// Answers how many there are.
int attach(const std::function<void(F_ETC&)>& change)
{
    int count = 0;
    const auto attachments = openFile<F_ETC>();
    for (F_ETC& each : records(attachments, 1)) {
        change(each);
        EXPECT_TRUE(written(SMODIFIER(attachments)));
        ++count;
    }
    return count;
}

void declareBy(int periodicite)
{
    attach([=](F_ETC& each) {
        constexpr Byte toTheCent = 3;
        each.EC_PDUCS_.Periodicite = Byte(periodicite);
        each.EC_PDUCS_.Base.Arrondi = each.EC_PDUCS_.Montant.Arrondi = toTheCent;
    });
}

std::vector<F_DUCS1> allDeclarations()
{
    std::vector<F_DUCS1> all;
    for (const F_DUCS1& entete : records(openFile<F_DUCS1>(), 1))
        all.push_back(entete);
    return all;
}

class YearOfAFund : public ::testing::TestWithParam<int> {};

TEST_P(YearOfAFund, PaysItsPayslipsOnceWhateverTheOrder)
{
    RecordedInteraction user;
    const OpenSample sample(SampleCompany::Annual);
    declareBy(GetParam());
    for (const Way& way : ways) {
        SCOPED_TRACE(way.name);
        const Transaction undone;
        for (const Step& step : way.steps)
            step(GetParam());
        constexpr double roundings = 5;
        EXPECT_NEAR(toPay(), owed(), roundings);
        if (demandeRecapitulatif(GetParam()) || demandeRegularisation(GetParam())) {
            EXPECT_NEAR(summedUp(), owed(), roundings);
        }
    }
}

// Whoever prints the forms after each run, and agrees that they change.
TEST_P(YearOfAFund, PaysItsPayslipsOnceThoughEachFormWasPrinted)
{
    RecordedInteraction user;
    const OpenSample sample(SampleCompany::Annual);
    declareBy(GetParam());
    const QScopedValueRollback agreed(accord, AccordDUCS([](const QStringList&) { return true; }));
    for (const Way& way : ways) {
        if (way.leavesASite) // what it had printed stays, and is named
            continue;
        SCOPED_TRACE(way.name);
        const Transaction undone;
        for (const Step& step : way.steps) {
            step(GetParam());
            ASSERT_TRUE(markImprimees(allDeclarations()));
        }
        constexpr double roundings = 5;
        EXPECT_NEAR(toPay(), owed(), roundings);
    }
}

// A fund without a version stores no amount to pay: its forms say it.
TEST_P(YearOfAFund, AsksForItsPayslipsOnceWithoutAVersion)
{
    RecordedInteraction user;
    const OpenSample sample(SampleCompany::Annual);
    declareBy(GetParam());
    const auto funds = openFile<F_KES>();
    for (F_KES& fund : records(funds, 1)) {
        fund.KE_DucsV2.Version = 0;
        ASSERT_TRUE(written(SMODIFIER(funds)));
    }
    for (const Way& way : ways) {
        SCOPED_TRACE(way.name);
        const Transaction undone;
        for (const Step& step : way.steps)
            step(GetParam());
        double asked = 0;
        for (const DeclarationDUCS& form : declarationsRetenues(
                 {.plage = PlageDUCS::entiere(), .periode = periodOfMonths(1, 2026, moisParAn)}))
            asked += form.aPayer;
        constexpr double roundings = 5;
        EXPECT_NEAR(asked, owed(), roundings);
        EXPECT_EQ(toPay(), 0);
    }
}

// What was declared is settled, wherever the rest of its quarter is declared.
TEST_P(YearOfAFund, PaysItsPayslipsOnceWhenItIsDeclaredWithAnother)
{
    RecordedInteraction user;
    const OpenSample sample(SampleCompany::Annual);
    declareBy(GetParam());
    const auto give = [](const char* group, int first, int last) {
        const auto items = openFile<F_RUB>();
        for (F_RUB& item : records(items, 1)) {
            if (item.RU_Rubrique >= first && item.RU_Rubrique <= last) {
                item.RU_GroupeInterneDUCS = group;
                ASSERT_TRUE(written(SMODIFIER(items)));
            }
        }
    };
    const std::pair<const char*, std::function<void()>> joins[] = {
        {"its fund joins another",
         [&] {
             attach([](F_ETC& each) {
                 if (each.EC_NoCaisse == 3)
                     each.EC_PDUCS_.CaisseRegroupement = 2;
             });
         }},
        {"its site joins the other",
         [&] {
             attach([](F_ETC& each) {
                 each.EC_PDUCS_.Rupture = RuptureDUCS::Societe;
                 each.EC_CodeEtabDeposant = "   1";
             });
         }},
        {"its items have two groups", [&] {
             attach([](F_ETC& each) { each.EC_PDUCS_.Rupture = RuptureDUCS::GroupeInterne; });
             give("G1", 2000, 2999);
             give("G2", 3000, 9999);
         }}};
    for (const auto& [name, join] : joins) {
        for (const bool sent : {false, true}) {
            SCOPED_TRACE(name);
            const Transaction undone;
            usual(1, 9)(GetParam());
            month(10)(GetParam());
            if (sent) {
                ASSERT_TRUE(markTransmises(allDeclarations()));
            }
            join();
            if (sent)
                month(10)(GetParam());
            usual(10)(GetParam());
            constexpr double roundings = 5;
            EXPECT_NEAR(toPay(), owed(), roundings) << sent;
        }
    }
}

// What a fund has received once is deducted once, whatever part of its period is declared.
TEST_P(YearOfAFund, DeductsTheAdvanceOfEachPeriodOnce)
{
    RecordedInteraction user;
    const OpenSample sample(SampleCompany::Annual);
    declareBy(GetParam());
    constexpr double advance = 100, adjustment = 7;
    const int attached = attach([](F_ETC& each) {
        each.EC_AcomptesVerses = advance;
        each.EC_Regularisation = adjustment;
    });
    const GenreDUCS genre = genreDePeriodicite(GetParam());
    const int periods = genre == GenreDUCS::Annee ? 1 : genre == GenreDUCS::Mois ? 12 : 4;
    const Way apart[] = {{"as the fund asks", {usual()}},
                         {"by months", {months(1, 12)}},
                         {"then its own periods", {months(1, 12), usual()}},
                         {"then the quarters", {months(1, 12), quarter(2), quarter(4)}},
                         {"a month again", {months(1, 12), quarter(2), month(5)}}};
    for (const Way& way : apart) {
        SCOPED_TRACE(way.name);
        const Transaction undone;
        for (const Step& step : way.steps)
            step(GetParam());
        constexpr double roundings = 5;
        EXPECT_NEAR(toPay(), owed() - attached * periods * (advance - adjustment), roundings);
    }
}

// Its quarter and its year follow a month that is changed by hand, or ask to be computed again.
TEST_P(YearOfAFund, PaysItsPayslipsOnceWhenItsMonthsAreChangedByHand)
{
    RecordedInteraction user;
    const OpenSample sample(SampleCompany::Annual);
    declareBy(GetParam());
    const auto withoutALine = [](F_DUCS1 entete) {
        std::vector<F_DUCS2> lignes = lignesDUCS(entete);
        lignes.pop_back();
        setMontantAPayer(entete, DUCS_E_SommeLignes(lignes));
        return writeDUCS(entete, lignes, effectifsDUCS(entete));
    };
    const std::pair<const char*, std::function<bool(const F_DUCS1&)>> changes[] = {
        {"a line less", withoutALine}, {"deleted", deleteDUCS}};
    const Way longer[] = {
        {"its quarter", {quarter(1)}}, {"both", {quarter(1), year()}}, {"its year", {year()}}};
    for (const Way& way : longer) {
        SCOPED_TRACE(way.name);
        const Transaction undone;
        months(1, 2)(GetParam());
        for (const Step& step : way.steps)
            step(GetParam());
        const double paid = toPay();
        // The settlement of a year holds the lines of its months too.
        const bool follows =
            &way != std::prev(std::end(longer)) || !demandeRegularisation(GetParam());
        for (const auto& [name, change] : changes) {
            SCOPED_TRACE(name);
            bool followed = true;
            for (const F_DUCS1& entete : records(openFile<F_DUCS1>(), 1)) {
                if (genreDeDeclaration(entete) != GenreDUCS::Mois)
                    continue;
                DeclarationsPlusLongues longues(entete);
                ASSERT_TRUE(change(entete) && longues.suivent());
                followed &= longues.aRecalculer.empty();
            }
            EXPECT_EQ(followed, follows);
            if (follows) {
                EXPECT_NEAR(toPay(), paid, 0.01);
            }
        }
        for (const Step& step : way.steps)
            step(GetParam());
        constexpr double roundings = 5;
        EXPECT_NEAR(toPay(), paid, roundings);
    }
}

// Its payslips go, and what was declared of them stays, whatever is computed again.
TEST_P(YearOfAFund, OutlivesItsPayslips)
{
    RecordedInteraction user;
    for (const int lastPurged : {11, 12}) {
        SCOPED_TRACE(lastPurged);
        const OpenSample sample(SampleCompany::Annual);
        declareBy(GetParam());
        usual()(GetParam());
        const double declared = toPay();
        const double year = summedUp();
        ASSERT_TRUE(purgeHistoriques({.limite = periodOfMonths(lastPurged, 2026, 1).fin}).terminee);
        for (const Step& step : {usual(), month(12), month(5), usual()}) {
            step(GetParam());
            EXPECT_NEAR(toPay(), declared, 0.01);
            EXPECT_NEAR(summedUp(), year, 0.01);
        }
    }
}

INSTANTIATE_TEST_SUITE_P(Periodicity, YearOfAFund, ::testing::Range(0, 7));

TEST(RecapitulationOfAYear, FollowsTheDeclarationsThatAreDeletedByHand)
{
    RecordedInteraction user;
    const OpenSample sample(SampleCompany::Annual);
    for (const int periodicite :
         {PeriodiciteDUCS::MoisEtRecapitulatif, PeriodiciteDUCS::TrimestreEtRecapitulatif}) {
        const Transaction undone;
        declareBy(periodicite);
        usual()(periodicite);
        for (const F_DUCS1& entete : records(openFile<F_DUCS1>(), 1)) {
            if (PeriodeDUCS(entete).fin > periodOfMonths(1, 2026, 3).fin)
                continue;
            DeclarationsPlusLongues longues(entete);
            ASSERT_TRUE(deleteDUCS(entete) && longues.suivent());
        }
        constexpr double roundings = 5;
        EXPECT_NEAR(summedUp(), owed(periodOfMonths(4, 2026, 9)), roundings);
    }
}

// The company has paid since August. July was declared elsewhere, but not the quarter that it is
// in.
TEST(TakenOverCompany, DeclaresThePeriodsThatHadNotEnded)
{
    RecordedInteraction user;
    const OpenSample sample(SampleCompany::Annual);
    const DayNumber august = JourDepuisDate(1, 8, 2026);
    const auto payslips = openFile<F_HAFF>();
    for (F_HAFF& payslip : records(payslips, 1)) {
        payslip.HA_No_Cloture = payslip.HA_Date < august ? 0 : 1;
        ASSERT_TRUE(written(SMODIFIER(payslips)));
    }
    ASSERT_TRUE(oubliePremierMois() && retrouvePremierMois());
    for (const auto& [periodicite, first] :
         {std::pair(PeriodiciteDUCS::Mois, 8), {PeriodiciteDUCS::Trimestre, 7}}) {
        declareBy(int(periodicite));
        const Transaction undone;
        quarter(3)(int(periodicite));
        constexpr double roundings = 5;
        EXPECT_NEAR(toPay(), owed(periodOfMonths(first, 2026, 10 - first)), roundings);
    }

    for (const F_HAFF& payslip : records(payslips, 1)) {
        if (payslip.HA_Date < august) {
            ASSERT_TRUE(written(SDETRUIRE(payslips)));
        }
    }
    const OptionsDUCS thirdQuarter{.plage = PlageDUCS::entiere(),
                                   .genre = GenreDUCS::Trimestre,
                                   .periode = periodOfMonths(7, 2026, 3)};
    EXPECT_FALSE(DUCS_E_LanceCalcul(thirdQuarter).incompletes.isEmpty()) << "July is missing";
}

// --- The annual declarations

using GrossBySite = std::map<std::pair<QString, QString>, double>; // by employee and site

GrossBySite grossOfThePayslips()
{
    std::map<std::tuple<int, DayNumber, int>, QString> places;
    for (const F_HAFF& place : records(openFile<F_HAFF>(), 1))
        places[{place.SA_No_Salarie, place.HA_Date, place.HA_TypeDuBulletin}] =
            place.ET_Etablissement;
    GrossBySite paid;
    for (const F_HCUM& each : records(openFile<F_HCUM>(), 1)) {
        if (each.HU_Constante == Cumul::Brut)
            paid[{each.SA_Matricule,
                  places[{each.SA_No_Salarie, each.HU_Date, each.HU_TypeDuBulletin}]}] +=
                each.HU_ValeurCumul;
    }
    return paid;
}

// Each has one line in each place where he was paid.
GrossBySite grossOfTheDas()
{
    EXPECT_EQ(DAS_X2_PrepareDeclaration({.deposant = "   1"}).issue, BilanDAS::Preparee);
    GrossBySite declared;
    for (const F_DAS& line : records(openFile<F_DAS>(), 1))
        EXPECT_TRUE(
            declared.insert({{line.SA_Matricule, line.ET_Etablissement}, line.DS_Assiette}).second);
    return declared;
}

GrossBySite grossOfThePensionFund()
{
    constexpr int fund = 2;
    EXPECT_EQ(CRC_X_LancePreparation({.caisse = fund, .institution = "0123"}).issue,
              BilanDAS::Preparee);
    GrossBySite declared;
    for (const F_CRC& line : records(openFile<F_CRC>(), 1))
        declared[{line.SA_Matricule, line.ET_Etablissement}] += line.RS_.SalaireTotal;
    return declared;
}

GrossBySite grossOfTheDadsu()
{
    const BaseDADSU das{GSOC_CheminBase()};
    EXPECT_EQ(Generateur(yearToDeclare(), das).generate(), 0);
    std::map<QString, QString> sites;
    for (const F_ETA& site : records(openFile<F_ETA>(), 1))
        sites[site.ET_NIC] = site.ET_Code;
    GrossBySite declared;
    const auto declarations = das.fichier<F_TDU_DECLARATION>();
    EXPECT_TRUE(hasRecord(SDERNIERE(declarations, 1)));
    for (const F_TDU_PERIODE& period : records(das.fichier<F_TDU_PERIODE>(), 1)) {
        if (period.TDU_Declaration == declarations->IdDeclaration)
            declared[{period.Matricule, sites[period.NIC]}] += period.BaseBrute;
    }
    return declared;
}

// Whoever an annual declaration no longer gives the pay of.
std::array<std::optional<QStringList>, 3> changedSincePrepared()
{
    constexpr int fund = 2;
    const BaseDADSU das{GSOC_CheminBase()};
    const auto declarations = das.fichier<F_TDU_DECLARATION>();
    EXPECT_TRUE(hasRecord(SDERNIERE(declarations, 1)));
    return {DAS_X2_PaiesChangees(), CRC_X_PaiesChangees(fund),
            paiesChangees(das, declarations->IdDeclaration)};
}

// One of the sample's employees is paid at the other site from June on.
void dateTheMoveInMidMonth()
{
    const auto shift = []<typename R>(Day R::*date, int type) {
        FileOwner owner;
        const File<R> history(HST_PrepareCle(owner, type, "0015", JourDepuisDate(31, 5, 2026)));
        ASSERT_TRUE(hasRecord(SCHERCHER(history, 1)));
        (*history).*date = (*history).*date + 15;
        ASSERT_TRUE(written(SMODIFIER(history)));
    };
    shift(&F_HST_CHANGEMENT::ACH_Date, TypeHistorique::Changement);
    shift(&F_HST_ETABLISSEMENT::AE_Date, TypeHistorique::Etablissement);
}

TEST(AnnualDeclarations, PutEachPayslipWhereItWasMadeHoweverOftenTheyAreMade)
{
    RecordedInteraction user;
    const OpenSample sample(SampleCompany::Annual);
    const std::pair<const char*, std::function<void()>> stories[] = {
        {"as it was", [] {}},
        {"made again", [] {}},
        {"after corrected payslips", [] { corrected(5)(0); }},
        {"the move is dated in mid-month", dateTheMoveInMidMonth},
    };
    for (const auto& [name, story] : stories) {
        SCOPED_TRACE(name);
        story();
        const GrossBySite paid = grossOfThePayslips();
        const std::pair<const char*, GrossBySite> declarations[] = {
            {"DAS", grossOfTheDas()},
            {"fund", grossOfThePensionFund()},
            {"DADS-U", grossOfTheDadsu()}};
        for (const auto& [declaration, declared] : declarations) {
            EXPECT_EQ(declared.size(), paid.size()) << declaration;
            for (const auto& [whom, gross] : paid) {
                const auto at = declared.find(whom);
                ASSERT_NE(at, declared.end()) << declaration << whom.first.toStdString();
                EXPECT_NEAR(at->second, gross, 2)
                    << declaration << ' ' << whom.first.toStdString() << whom.second.toStdString();
            }
        }
    }
}

void calculateTheMonth()
{
    FileOwner owner;
    ContexteLot lot;
    CalculParLot month(owner, lot);
    for ([[maybe_unused]] const F_SAL& salarie : records(owner.files().add<F_SAL>(), 1))
        month.BCAL_G_CalculeSalarie();
    ASSERT_TRUE(month.finish().echecs.isEmpty());
}

TEST(AnnualDeclarations, NameWhoseOpenPayslipHasChangedSinceTheirPreparation)
{
    RecordedInteraction user;
    const OpenSample sample;
    calculateTheMonth();
    grossOfTheDas();
    grossOfThePensionFund();
    grossOfTheDadsu();
    EXPECT_THAT(changedSincePrepared(), ::testing::Each(QStringList()));
    enterPayslip("0001", [](BulletinEnSaisie& bulletin) {
        bulletin.enter(itemOf(310), Element::MontantSalarial,
                       Operand::ofValue(700, Operand::Entered));
    });
    calculateTheMonth();
    markAllPrinted();
    ASSERT_TRUE(closeMois().moisCloture);
    EXPECT_THAT(changedSincePrepared(), ::testing::Each(QStringList("0001 AUBRY")));
}

using DeclaredPeriods = std::set<std::tuple<DayNumber, DayNumber, QString, QString>>;

DeclaredPeriods periodsUntilMarch(const QString& matricule)
{
    const BaseDADSU das{GSOC_CheminBase()};
    TParamGenerationDADSU parametres = yearToDeclare();
    parametres.fin = JourDepuisDate(31, 3, 2026);
    EXPECT_EQ(Generateur(parametres, das).generate(), 0);
    DeclaredPeriods periods;
    for (const F_TDU_PERIODE& period : records(das.fichier<F_TDU_PERIODE>(), 1)) {
        if (period.Matricule.text() == matricule)
            periods.emplace(period.Debut, period.Fin, period.MotifDebut, period.MotifFin);
    }
    return periods;
}

// His box may be unticked once that payslip is closed, or stay until he comes back.
TEST(AnnualDeclarations, OfWhoWasPaidAfterHeLeftAndComesBackTellBothStays)
{
    const QString him = "0009";
    const auto declared = [&](bool unticked) {
        RecordedInteraction user;
        const OpenSample sample; // February is open
        const auto expectsAnotherPayslip = [&](Byte state) {
            editEmployee(him, [=](SaisieSalarie& saisie) {
                saisie.fiche.FP_EtatPaieComplementaire = state;
            });
        };
        const auto closeTheMonth = [] {
            calculateTheMonth();
            markAllPrinted();
            EXPECT_TRUE(closeMois().moisCloture);
        };
        leaves(him, JourDepuisDate(31, 1, 2026));
        expectsAnotherPayslip(EtatComplementaire::EnCours);
        enterPayslip(him, [](BulletinEnSaisie& bulletin) {
            bulletin.enter(itemOf(310), Element::MontantSalarial,
                           Operand::ofValue(700, Operand::Entered));
        });
        closeTheMonth();
        EXPECT_TRUE(openNextMonth());
        if (unticked)
            expectsAnotherPayslip(EtatComplementaire::Aucun);
        editEmployee(him, [](SaisieSalarie& saisie) {
            saisie.changeEmbauche(JourDepuisDate(9, 3, 2026), true);
        });
        closeTheMonth();

        return periodsUntilMarch(him); // of both tellings, the second time
    };
    const auto told = declared(true);
    EXPECT_EQ(told.size(), 3u);
    EXPECT_EQ(declared(false), told);
}

// That payslip has settled his departure: his box goes by itself, as if it had been unticked.
TEST(AnnualDeclarations, OfWhoseDepartureIsSettledDontTellWhoUntickedHisBox)
{
    const QString him = "0009";
    const auto declared = [&](bool byHand) {
        RecordedInteraction user;
        const OpenSample sample; // February is open
        const auto closeTheMonth = [] {
            calculateTheMonth();
            markAllPrinted();
            EXPECT_TRUE(closeMois().moisCloture);
        };
        const auto expectsAnotherPayslip = [&](Byte state) {
            editEmployee(him, [=](SaisieSalarie& saisie) {
                saisie.fiche.FP_EtatPaieComplementaire = state;
            });
        };
        leaves(him, JourDepuisDate(31, 1, 2026));
        expectsAnotherPayslip(EtatComplementaire::EnCours);
        closeTheMonth();
        if (byHand)
            expectsAnotherPayslip(EtatComplementaire::Aucun);
        EXPECT_TRUE(openNextMonth());
        closeTheMonth();

        return periodsUntilMarch(him);
    };
    const auto told = declared(true);
    EXPECT_FALSE(told.empty());
    EXPECT_EQ(declared(false), told);
}

// His box is ticked for that payslip, and unticked once it is closed, as the guide says. Another's
// record is corrected after he left.
TEST(AnnualDeclarations, OfWhoWasPaidAfterHeLeftEndOnTheDayHeLeft)
{
    RecordedInteraction user;
    const OpenSample sample; // February is open
    const QString gone = "0009", corrected = "0018";
    editEmployee(corrected, [](SaisieSalarie& saisie) { saisie.fiche.FP_Etab_.Code = "   1"; });
    leaves(gone, JourDepuisDate(31, 1, 2026));
    const auto expectsAnotherPayslip = [&](Byte state) {
        editEmployee(
            gone, [=](SaisieSalarie& saisie) { saisie.fiche.FP_EtatPaieComplementaire = state; });
    };
    expectsAnotherPayslip(EtatComplementaire::EnCours);
    enterPayslip(gone, [](BulletinEnSaisie& bulletin) {
        bulletin.enter(itemOf(310), Element::MontantSalarial,
                       Operand::ofValue(700, Operand::Entered));
    });
    calculateTheMonth();
    markAllPrinted();
    ASSERT_TRUE(closeMois().moisCloture);
    expectsAnotherPayslip(EtatComplementaire::Aucun);

    const BaseDADSU das{GSOC_CheminBase()};
    TParamGenerationDADSU parametres = yearToDeclare();
    parametres.fin = JourDepuisDate(28, 2, 2026);
    ASSERT_EQ(Generateur(parametres, das).generate(), 0);
    std::map<QString, std::vector<std::pair<QString, DayNumber>>> ends;
    for (const F_TDU_PERIODE& period : records(das.fichier<F_TDU_PERIODE>(), 1))
        ends[period.Matricule].emplace_back(period.MotifFin, period.Fin);
    std::ranges::sort(ends[gone]);
    EXPECT_EQ(ends[gone],
              (std::vector<std::pair<QString, DayNumber>>{{"", JourDepuisDate(31, 1, 2026)},
                                                          {"096", JourDepuisDate(1, 1, 2026)}}));
    ASSERT_EQ(ends[corrected].size(), 1u);
    EXPECT_EQ(ends[corrected].front().second, JourDepuisDate(31, 1, 2026));
}

} // namespace
} // namespace ravo::test
