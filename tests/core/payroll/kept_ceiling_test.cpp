// The days of a stoppage that nobody pays lower the ceiling of his contributions, and those that
// the employer pays a part of don't (article R242-2 of the social security code).
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/payroll/constants/constant_definition.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/runtime/calendar.h"
#include "support/payroll/hands.h"
#include "support/payroll/month_fixture.h"

namespace ravo::test {
namespace {

constexpr auto him = "0001", colleague = "0002";

DayNumber day(int date, int month)
{
    return JourDepuisDate(date, month, 2026);
}

class KeptCeiling : public ::testing::Test, public MonthCompany {
protected:
    explicit KeptCeiling(int month = 1) : MonthCompany(2026, month)
    {
        const DayNumber hiredOn = JourDepuisDate(1, 3, 2020);
        for (const char* who : {him, colleague}) {
            hired(hiredOn, 5, 5000)(who);
            edited([=](SaisieSalarie& saisie) {
                saisie.fiche.FP_Societe_.DateAnciennete = hiredOn;
            })(who);
            enterPayslip(who, [](BulletinEnSaisie& payslip) {
                for (const int item : {420, 435, 8210})
                    EXPECT_TRUE(payslip.addRubrique(itemOf(item)));
            });
        }
    }

    std::vector<double> ceilingsOf(const QString& who)
    {
        std::vector<double> months;
        for (const F_HCUM& cumul : all<F_HCUM>()) {
            if (cumul.HU_Constante == Cumul::PlafondSalarie && cumul.SA_Matricule == who)
                months.push_back(cumul.HU_ValeurCumul);
        }
        return months;
    }

    double baseOf(const QString& who, int item)
    {
        double base = 0;
        for (const F_HCOT& line : all<F_HCOT>())
            base += line.HC_Rubrique == item && line.SA_Matricule == who ? line.HC_Base.get() : 0;
        return base;
    }

    RecordedInteraction user;
};

struct KeptCeilingOfDecember : KeptCeiling {
    KeptCeilingOfDecember() : KeptCeiling(12) {}
};

TEST_F(KeptCeiling, IsLowerByTheDaysThatNobodyPays)
{
    isAbsent(him, "0110", {day(5, 1), day(25, 1)}, std::nullopt);
    isAbsent(colleague, "0110", {day(5, 1), day(11, 1)}, std::nullopt);
    runMonths(2);
    const std::vector lowerByAWeek{3100.65, 4005.};
    EXPECT_EQ(ceilingsOf(him), lowerByAWeek);
    EXPECT_EQ(ceilingsOf(colleague), lowerByAWeek);
}

TEST_F(KeptCeilingOfDecember, LeavesTheSamePayBelowItWhenJanuaryLearnsOfAStoppage)
{
    const Periode stoppage{day(7, 12), day(27, 12)};
    isAbsent(him, "0110", stoppage, std::nullopt);
    runMonths(1);
    isAbsent(colleague, "0110", stoppage, std::nullopt);
    runMonths(2);
    constexpr double cents = 0.02;
    constexpr int below = 5100, above = 5110;
    EXPECT_GT(baseOf(him, below), 0);
    EXPECT_NEAR(baseOf(colleague, below), baseOf(him, below), cents);
    EXPECT_NEAR(baseOf(colleague, above), baseOf(him, above), cents);
}

// What a closed payslip had by its own plan stays.
TEST_F(KeptCeiling, OfAClosedMonthStaysWhenTheCompanyTakesTheRuleDuringAStoppage)
{
    const auto constants = openFile<F_CST>();
    const auto findRule = [&] {
        BSEL_D_PoseCleConstante(*constants, "PLAF_LOI", 0);
        ASSERT_TRUE(found(SCHERCHER(constants, 1)));
    };
    findRule();
    const F_CST rule = *constants;
    constants->CT_TypeCst = ConstanteValeur;
    ASSERT_TRUE(written(SMODIFIER(constants)));
    constantIs("PLAF_LOI", 0);
    isAbsent(him, "0110", {day(19, 1), day(20, 2)}, std::nullopt);
    runMonths(1);
    findRule();
    *constants = rule;
    ASSERT_TRUE(written(SMODIFIER(constants)));
    isAbsent(colleague, "0110", {day(2, 2), day(20, 2)}, std::nullopt);
    runMonths(2);
    EXPECT_EQ(ceilingsOf(him), std::vector({4005., 4005., 4005.}));
    EXPECT_EQ(ceilingsOf(colleague), std::vector({4005., 3003.75, 4005.}));
}

} // namespace
} // namespace ravo::test
