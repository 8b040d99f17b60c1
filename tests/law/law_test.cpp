// Examples of the law worked out by hand, so that the model itself can be trusted.
#include "law/law.h"

#include <gtest/gtest.h>

namespace ravo::law {
namespace {

using namespace std::chrono;

Day on(unsigned day, unsigned month, int ofYear = 2026)
{
    return year(ofYear) / int(month) / int(day);
}

constexpr Week tuesdayToSaturday = {0, 7, 7, 7, 7, 7, 0};
constexpr Week wednesdayToSunday = {0, 0, 7, 7, 7, 7, 7};
constexpr Week noWednesday = {7, 7, 0, 7, 7, 0, 0};

Life paid(double pay, double hours = 151.67, std::optional<Week> week = {}, Day hired = on(1, 1))
{
    return {.contracts = {{.hired = hired, .terms = {{.hours = hours, .pay = pay, .week = week}}}}};
}

Life with(Life life, const Absence& absence)
{
    life.absences.push_back(absence);
    return life;
}

Life with(Life life, const Payment& payment)
{
    life.payments.push_back(payment);
    return life;
}

Life left(Life life, Day day, Leaving reason = Leaving::Resignation)
{
    life.contracts.back().left = day;
    life.contracts.back().reason = reason;
    return life;
}

TEST(Law, AnAbsenceTakesItsPartOfTheHoursOfTheMonth)
{
    const struct {
        const char* name;
        Life life;
        Month month;
        double salary;
    } cases[] = {
        {"104 hours, a week of 22 days",
         with(paid(1500, 104), {Away::Illness, {on(12, 1), on(16, 1)}}), 1, 1500 - 340.91},
        {"60.67 hours, two weeks", with(paid(760, 60.67), {Away::Illness, {on(12, 1), on(25, 1)}}),
         1, 414.55},
        {"39 hours a week, a whole month",
         with(paid(2800, 169), {Away::Illness, {on(1, 1), on(31, 1)}}), 1, 0},
        {"Wednesday to Sunday, 4 of 23 days are left",
         with(paid(1900, 151.67, wednesdayToSunday), {Away::Illness, {on(1, 1), on(25, 1)}}), 1,
         330.43},
        {"no Wednesdays, 1 of 18 days is left",
         with(paid(2100, 121.33, noWednesday), {Away::Illness, {on(1, 1), on(29, 1)}}), 1, 116.67},
        {"Wednesday to Sunday, hired on the 12th", paid(1900, 151.67, wednesdayToSunday, on(12, 1)),
         1, 1156.52},
        {"a public holiday on a Saturday that he works",
         with(paid(2100, 151.67, tuesdayToSaturday), {Away::Illness, {on(11, 8), on(15, 8)}}), 8,
         1600},
        {"half a day of 20",
         with(paid(2000),
              {.kind = Away::UnpaidAbsence, .days = {on(2, 2), on(2, 2)}, .halfDay = true}),
         2, 1950},
    };
    for (const auto& [name, life, month, salary] : cases)
        EXPECT_NEAR(due(life, month).back().gross(), salary, 0.011) << name;
}

TEST(Law, AnAbsenceLearntLateCostsThePriceOfItsMonth)
{
    Life life =
        with(paid(2580), {.kind = Away::UnpaidAbsence, .days = {on(30, 3), on(31, 3)}, .told = 4});
    life.contracts[0].terms.push_back({.from = 4, .pay = 2838});
    const std::vector<Due> months = due(life, 4);
    EXPECT_NEAR(months[2].gross(), 2580, 0.001);
    EXPECT_NEAR(months[3].gross(), 2838 - 234.55, 0.011);
}

TEST(Law, LeaveIsCountedFromItsFirstDayOfWorkToTheEveOfTheReturn)
{
    const Week mondayToWednesday = {7, 7, 7, 0, 0, 0, 0}, fridays = {0, 0, 0, 0, 7, 0, 0},
               wednesdayToSunday = {0, 0, 7, 7, 7, 7, 7};
    const struct {
        const char* name;
        Life life;
        Absence leave;
        double taken;
    } cases[] = {
        {"a week", paid(2000), {Away::PaidLeave, {on(13, 4), on(17, 4)}}, 6},
        {"a Friday", paid(2000), {Away::PaidLeave, {on(17, 4), on(17, 4)}}, 2},
        {"a Thursday", paid(2000), {Away::PaidLeave, {on(16, 4), on(16, 4)}}, 1},
        {"from a Saturday on", paid(2000), {Away::PaidLeave, {on(11, 4), on(13, 4)}}, 1},
        {"over Easter Monday", paid(2000), {Away::PaidLeave, {on(6, 4), on(10, 4)}}, 5},
        {"three days of work a week",
         paid(1200, 91, mondayToWednesday),
         {Away::PaidLeave, {on(13, 4), on(15, 4)}},
         6},
        {"the only day of a week, before a Friday that is a public holiday",
         paid(400, 30.33, fridays),
         {Away::PaidLeave, {on(24, 4), on(24, 4)}},
         6},
        {"a Sunday that he works, and the first of his two days off",
         paid(2000, 151.67, wednesdayToSunday),
         {Away::PaidLeave, {on(19, 4), on(19, 4)}},
         2},
        {"a leaver's last Friday",
         left(paid(2000), on(17, 4)),
         {Away::PaidLeave, {on(17, 4), on(17, 4)}},
         1},
        {"half a day",
         paid(2000),
         {.kind = Away::PaidLeave, .days = {on(17, 4), on(17, 4)}, .halfDay = true},
         0.5},
    };
    for (const auto& [name, life, leave, taken] : cases)
        EXPECT_EQ(due(with(life, leave), 4).back().taken, taken) << name;
}

TEST(Law, LeaveIsPaidByTheBetterOfTheSalaryAndTheTenth)
{
    // Of a salary that stays the same, the tenth is 80 a day, and 76.92 would be kept.
    Life life = with(paid(2000), {Away::PaidLeave, {on(13, 4), on(17, 4)}});
    EXPECT_NEAR(due(life, 4).back().gross(), 2000 + 6 * (80 - 2000. / 26), 0.011);
    life.contracts[0].terms.push_back({.from = 4, .pay = 2200});
    EXPECT_NEAR(due(life, 4).back().gross(), 2200, 0.011);

    // Taken ahead: a tenth of 6,600 for the 5 days that two months have earned.
    Life ahead = with(paid(1800, 151.67, {}, on(1, 6)), {Away::PaidLeave, {on(3, 8), on(8, 8)}});
    ahead =
        with(with(ahead, Payment{.month = 6, .amount = 1500}), Payment{.month = 7, .amount = 1500});
    EXPECT_NEAR(due(ahead, 8).back().gross(), 2176.62, 0.011);

    // A month lost by an accident at work counts as worked: a tenth of 4,500 for 5 days.
    Life hurt = with(paid(2000, 151.67, {}, on(1, 4)), Payment{.month = 4, .amount = 500});
    hurt = with(with(hurt, {Away::WorkAccident, {on(1, 5), on(31, 5)}}),
                {Away::PaidLeave, {on(2, 6), on(2, 6)}});
    EXPECT_NEAR(due(hurt, 6).back().leave, 90, 0.001);
}

TEST(Law, ADeparturePaysWhatIsLeft)
{
    // 8.33 days are 9.
    const Due april = due(left(paid(2600), on(10, 4)), 4).back();
    EXPECT_NEAR(april.untaken, 900, 0.001);
    EXPECT_NEAR(april.salary, 2600. * 8 / 22, 0.01);

    // Two months from date to date are 5 days, and not a part of a sixth.
    EXPECT_NEAR(due(left(paid(2600, 151.67, {}, on(16, 7)), on(15, 9)), 9).back().left, 5, 0.001);

    // 13 days of the former year and 8 of this one, with the car that he gives back: the salary is
    // worth more than the tenth.
    Life car = left(paid(2600), on(31, 8));
    car.cars = {{{on(1, 6), on(31, 8)}, 300}};
    EXPECT_NEAR(due(car, 8).back().untaken, 21 * 2900. / 26, 0.02);

    // Five days taken, all that he was there in February, for a quarter of its salary. 3.04 were
    // earned, which are 4: he gives back the pay of one.
    const Absence week{Away::PaidLeave, {on(2, 2), on(6, 2)}};
    const Due february = due(left(with(paid(2600), week), on(6, 2)), 2).back();
    EXPECT_NEAR(february.leave, 2600. / 4, 0.001);
    EXPECT_NEAR(february.untaken, -2600. / 4 / 5, 0.001);

    // The end of a contract adds a tenth of its pay, and so does a bonus that is paid later. A week
    // earns no whole day of leave, but the tenth of all that.
    Life fixed = paid(2000, 151.67, {}, on(2, 2));
    fixed.contracts[0].nature = Nature::FixedTerm;
    fixed.contracts[0].term = on(6, 2);
    EXPECT_NEAR(due(fixed, 2).back().gross(), 500 + 50 + 55, 0.011);
    fixed = with(fixed, {.kind = Extra::YearlyBonus, .month = 3, .amount = 500});
    EXPECT_NEAR(due(fixed, 3).back().gross(), 500 + 50 + 55, 0.011);

    // One that becomes permanent ends nothing.
    fixed.payments.clear();
    fixed.contracts.push_back({.hired = on(7, 2), .terms = {{.pay = 2000}}});
    EXPECT_NEAR(due(fixed, 2).back().gross(), 2000, 0.011);
}

TEST(Law, EachContractHasAGeneralReductionOfItsOwn)
{
    Life life = left(paid(4000), on(30, 6), Leaving::EndOfTerm);
    life.contracts[0].nature = Nature::FixedTerm;
    life.contracts.push_back({.hired = on(1, 9), .terms = {{.from = 9, .pay = 1900}}});
    EXPECT_NEAR(due(life, 9).back().reduction, 681.72, 0.011);
}

TEST(Law, AContractOf39HoursHasOvertimeInItsSalary)
{
    const Due month = due(paid(2480, 169), 1).back();
    EXPECT_NEAR(month.gross(), 2480, 0.001);
    EXPECT_NEAR(month.overtimePay, 309.92, 0.03);
    const Due without = due(paid(2480), 1).back();
    EXPECT_NEAR(without.employee - month.employee, 35.05, 0.011);
    EXPECT_NEAR(without.employer - month.employer, 26, 0.011);
    // Half of the days, half of the overtime.
    const Due half = due(paid(2480, 169, {}, on(16, 2)), 2).back();
    EXPECT_NEAR(half.overtime, 17.33 / 2, 0.001);
}

TEST(Law, TheCeilingFollowsTheContractAndDaysWithoutPay)
{
    const Absence week{Away::Illness, {on(12, 1), on(16, 1)}};
    EXPECT_NEAR(due(with(paid(2000), week), 1).back().ceiling, 26. / 31, 1e-9);
    EXPECT_NEAR(due(with(paid(1000, 75.835), week), 1).back().ceiling, 13. / 31, 1e-9);
    Life drives = with(paid(2000), week);
    drives.cars = {{{on(1, 1), on(31, 1)}, 300}};
    EXPECT_EQ(due(drives, 1).back().ceiling, 1);
}

} // namespace
} // namespace ravo::law
