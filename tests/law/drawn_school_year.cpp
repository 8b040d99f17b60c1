#include "law/dice.h"
#include "law/drawn_life.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace ravo::law {
namespace {

using namespace std::chrono;

const Week weeks[] = {{4, 4, 4, 4, 4}, {7.5, 7.5, 0, 7.5, 7.5}, {9, 9, 0, 9, 9}, {6, 0, 0, 6}};

double hoursOf(const Week& week)
{
    return std::accumulate(week.begin(), week.end(), 0.0);
}

Contract drawContract(Dice& dice)
{
    constexpr double weeksInAYear = 52, aMonth = 12, perHour = 12.5;
    Contract contract{.hired = firstDay(1)};
    const Week& week = dice.oneOf(weeks);
    // None, the two first days of the week, or half of each.
    const int kind = dice.between(0, 2);
    if (kind == 1)
        std::copy_n(week.begin(), 2, contract.freeWeek.begin());
    else if (kind == 2)
        std::ranges::transform(week, contract.freeWeek.begin(), [](double day) { return day / 2; });
    int free = 0;
    for (const Days& each : schoolHolidays) {
        const bool isSummer = each.last - each.first > days(28);
        if (!dice.percent(85) && !isSummer)
            continue;
        contract.free.push_back(each);
        free += ((each.last - each.first).count() + 1) / 7;
    }
    const double ofYear = (weeksInAYear - free) * hoursOf(week) + free * hoursOf(contract.freeWeek);
    const double hours = std::round(ofYear / aMonth * 100) / 100;
    const double pay = std::ceil(hours * perHour * dice.between(10, 20) / 100) * 10;
    contract.terms = {{.from = 1, .hours = hours, .pay = pay, .week = week}};
    return contract;
}

} // namespace

const std::vector<Days> schoolHolidays{{2026y / February / 16, 2026y / March / 1},
                                       {2026y / April / 13, 2026y / April / 26},
                                       {2026y / July / 6, 2026y / August / 30},
                                       {2026y / October / 19, 2026y / November / 1},
                                       {2026y / December / 21, 2027y / January / 3}};

Life drawSchoolYear(std::uint64_t seed)
{
    Dice dice(seed);
    Life life{.contracts = {drawContract(dice)}};
    Contract& contract = life.contracts.front();
    if (dice.percent(25))
        contract.hired = dice.dayBetween(firstDay(1), firstDay(6));
    contract.terms.front().from = monthOf(contract.hired);
    Day last = firstDay(13) - days(1);
    if (dice.percent(35)) {
        last = dice.dayBetween(contract.hired + days(60), last);
        contract.left = last;
    }
    for (int times = dice.between(1, 3); times > 0; --times) {
        constexpr Away kinds[] = {Away::UnpaidAbsence, Away::Illness, Away::WorkAccident,
                                  Away::PaidLeave};
        Absence absence{.kind = dice.oneOf(kinds)};
        const Day day = dice.dayBetween(contract.hired, last);
        if (!worksOn(contract, day))
            continue;
        const int longest = absence.kind == Away::PaidLeave ? 4 : 5;
        constexpr int lengths[] = {1, 1, 2, 5, 12, 33};
        absence.days = {day, std::min(last, day + days(lengths[dice.between(0, longest)] - 1))};
        if (monthOf(absence.days.last) < monthOf(last) && dice.percent(25))
            absence.told = monthOf(absence.days.last) + 1;
        if (std::ranges::none_of(life.absences, [&](const Absence& other) {
                return absence.days.first <= other.days.last &&
                       other.days.first <= absence.days.last;
            }))
            life.absences.push_back(absence);
    }
    std::ranges::sort(life.absences, {}, [](const Absence& absence) { return absence.days.first; });
    // What an illness of his last month adds to his leave then has the price of a whole month:
    // cents.
    const bool wasIll = std::ranges::any_of(life.absences, [=](const Absence& absence) {
        return absence.kind == Away::Illness && monthOf(absence.days.last) == monthOf(last);
    });
    if (contract.left && !wasIll && monthOf(last) < 12 && dice.percent(50))
        contract.leavingTold = std::min(12, monthOf(last) + dice.between(1, 2));
    return life;
}

} // namespace ravo::law
