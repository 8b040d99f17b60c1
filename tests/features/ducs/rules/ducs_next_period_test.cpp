// Which period comes next, for somebody who is late or who corrects what he has declared.
#include "later_months.h"

#include "core/database/transaction.h"
#include "core/datamodel/company/company.h"
#include "core/datamodel/helpers/quarters.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/entry/batch_calculation.h"
#include "core/payroll/payslips/closed_payslips.h"
#include "core/payroll/periods/period_closing.h"
#include "core/payroll/periods/period_opening.h"
#include "core/runtime/dates.h"
#include "features/ducs/rules/computation/undeclared.h"
#include "features/ducs/rules/ducs_computation.h"
#include "features/ducs/rules/ducs_records.h"
#include "support/core/recorded_interaction.h"
#include "support/payroll/hands.h"
#include "support/sample/sample_fixture.h"

namespace ravo::test {
namespace {

constexpr int urssaf = 1;

// February was forgotten, then March is corrected after it was sent.
TEST(NextPeriod, IsTheOldestOneAndComesBackUntilTheUserHasSeenItsPayslipsChange)
{
    RecordedInteraction user;
    const OpenSample sample;
    const auto declare = [](const AccordDUCS& accord = {}) {
        OptionsDUCS monthly{.plage = PlageDUCS::entiere()};
        monthly.plage.derniereCaisse = urssaf;
        return DUCS_E_LanceCalcul(monthly, {}, accord);
    };
    ASSERT_EQ(declare().issue, BilanDUCS::Calculee); // January
    nextMonth();
    nextMonth();
    const BilanDUCS february = declare();
    EXPECT_EQ(february.periode, periodOfMonths(2, 2026, 1));
    EXPECT_EQ(february.suivantes.size(), 2u) << "March";
    EXPECT_EQ(declare().periode, periodOfMonths(3, 2026, 1));

    std::vector<F_DUCS1> sent;
    for (const F_DUCS1& entete : records(openFile<F_DUCS1>(), 1))
        sent.push_back(entete);
    ASSERT_TRUE(markTransmises(sent));
    const auto lines = openFile<F_HCOT>();
    for (F_HCOT& line : records(lines, 1)) {
        if (line.HC_Rubrique == 2200 && line.HC_Date == JourDepuisDate(31, 3, 2026)) {
            line.HC_Montant_Salarial += 100;
            ASSERT_TRUE(written(SMODIFIER(lines)));
            break;
        }
    }
    QStringList asked;
    const auto refuses = [&](const QStringList& declarations) {
        asked = declarations;
        return false;
    };
    EXPECT_EQ(declare(refuses).periode, periodOfMonths(3, 2026, 1));
    EXPECT_EQ(asked.size(), 1);
    EXPECT_EQ(declare(refuses).toutDeclare, JourDepuisDate(31, 3, 2026)) << "he has decided";
    calculateMonth();
    EXPECT_EQ(declare(refuses).periode.debut, JourDepuisDate(1, 4, 2026));

    correctPayslip("0001", periodOfMonths(1, 2026, 1), 50);
    calculateMonth();
    EXPECT_EQ(declare(refuses).periode, periodOfMonths(1, 2026, 1));
    EXPECT_NE(declare(refuses).toutDeclare, 0) << "he has decided again";

    closesAloneOn("0001", JourDepuisDate(20, 2, 2026));
    EXPECT_EQ(declare(refuses).periode, periodOfMonths(2, 2026, 1)) << "it has one more payslip";
}

// January is closed, and the three other funds are declared by quarters.
TEST(NextPeriod, AFundWhoseQuarterGoesOnIsNamedWithOrWithoutDeclarations)
{
    RecordedInteraction user;
    const OpenSample sample;
    for (const int first : {urssaf, urssaf + 1}) {
        OptionsDUCS options{.plage = PlageDUCS::entiere()};
        options.plage.premiereCaisse = first;
        const BilanDUCS bilan = DUCS_E_LanceCalcul(options);
        EXPECT_EQ(bilan.toutDeclare == 0, first == urssaf);
        std::set<int> waiting;
        for (const F_DUCS1& entete : bilan.aVenir) {
            waiting.insert(entete.EC_Caisse);
            EXPECT_EQ(PeriodeDUCS(entete), periodOfMonths(1, 2026, 3));
        }
        EXPECT_EQ(waiting, (std::set{2, 3, 4}));
    }
}

void declaredBy(int periodicite)
{
    const auto attachments = openFile<F_ETC>();
    for (F_ETC& each : records(attachments, 1)) {
        each.EC_PDUCS_.Periodicite = Byte(periodicite);
        ASSERT_TRUE(written(SMODIFIER(attachments)));
    }
}

// Another program declared January, and it was left aside all year.
TEST(NextPeriod, IsNoneOfBeforeTheFirstDeclaration)
{
    RecordedInteraction user;
    const OpenSample sample(SampleCompany::Annual);
    declaredBy(PeriodiciteDUCS::MoisEtRecapitulatif);
    OptionsDUCS monthly{.plage = PlageDUCS::entiere(), .genre = GenreDUCS::Mois};
    for (int month = 2; month <= 12; ++month) {
        monthly.periode = periodOfMonths(month, 2026, 1);
        ASSERT_EQ(DUCS_E_LanceCalcul(monthly).issue, BilanDUCS::Calculee);
    }
    const auto expectNothingLeft = [](const char* when) {
        const BilanDUCS bilan = DUCS_E_LanceCalcul({.plage = PlageDUCS::entiere()});
        EXPECT_EQ(bilan.toutDeclare, JourDepuisDate(31, 12, 2026)) << when;
        EXPECT_EQ(resteADeclarer().size(), 0u) << when;
    };
    expectNothingLeft("the year has its summary");
    declaredBy(PeriodiciteDUCS::TrimestreEtRecapitulatif);
    expectNothingLeft("the funds are declared by quarters");
    {
        const Transaction undone;
        const BilanDUCS quarter = DUCS_E_LanceCalcul({.plage = PlageDUCS::entiere(),
                                                      .genre = GenreDUCS::Trimestre,
                                                      .periode = periodOfMonths(1, 2026, 3)});
        EXPECT_TRUE(quarter.reprises.contains("1, URSSAF : 01/01/2026 - 31/01/2026"))
            << "it has to hold January";
    }
    ASSERT_GT(purgeDUCS(JourDepuisDate(31, 12, 2026)).value_or(0), 0);
    expectNothingLeft("the year was purged");
}

// An item of a fund without a code, as the contribution to a leave fund.
TEST(NextPeriod, NothingLeftToDeclareStillNamesWhatNoDeclarationTakes)
{
    RecordedInteraction user;
    const OpenSample sample;
    const auto rubriques = openFile<F_RUB>();
    PrepareCleRubrique(*rubriques, 2600);
    ASSERT_TRUE(found(SCHERCHER(rubriques, 2)));
    rubriques->RU_CodeDUCS.clear();
    ASSERT_TRUE(written(SMODIFIER(rubriques)));
    const auto declare = [] { return DUCS_E_LanceCalcul({.plage = PlageDUCS::entiere()}); };
    const BilanDUCS january = declare();
    EXPECT_EQ(january.issue, BilanDUCS::Calculee);
    EXPECT_FALSE(january.oublis.empty());
    const BilanDUCS again = declare();
    EXPECT_NE(again.toutDeclare, 0);
    ASSERT_EQ(again.oublis.size(), january.oublis.size());
    EXPECT_NEAR(again.oublis.begin()->second, january.oublis.begin()->second, 0.005);
}

} // namespace
} // namespace ravo::test
