#include "law/drawn_life.h"

#include "law/dice.h"

#include <algorithm>
#include <cmath>
#include <ranges>
#include <span>

namespace ravo::law {
namespace {

using namespace std::chrono;

Day lastDay(Month month)
{
    return firstDay(month + 1) - days(1);
}

// The hours of a week, with the plannings that make them.
struct Work {
    double hours; // a month
    std::vector<Week> weeks;
};

const Work fullTime{151.67,
                    {{7, 7, 7, 7, 7},
                     {0, 7, 7, 7, 7, 7},
                     {0, 0, 7, 7, 7, 7, 7},
                     {8.75, 8.75, 8.75, 8.75},
                     {8, 8, 8, 8, 3}}};
const Work otherHours[] = {{169, {{8, 8, 8, 8, 7}, {0, 8, 8, 8, 8, 7}}},
                           {121.33, {{7, 7, 0, 7, 7}, {7, 7, 7, 7}, {0, 0, 7, 7, 7, 7}}},
                           {104, {{8, 8, 8}, {6, 6, 0, 6, 6}, {0, 0, 0, 0, 8, 8, 8}}},
                           {91, {{7, 7, 7}, {0, 0, 0, 0, 7, 7, 7}, {7, 7, 3.5, 3.5}}},
                           {60.67, {{0, 0, 0, 0, 0, 7, 7}, {7, 7}}}};

constexpr double minimumWage = 12.02;

class Drawing {
public:
    explicit Drawing(std::uint64_t seed) : dice_(seed) {}

    Life life()
    {
        drawContract();
        const int events = dice_.percent(20) ? 0 : dice_.between(1, 4);
        for (int event = 0; event < events; ++event)
            happens();
        life_.planned = dice_.percent(30);
        std::ranges::sort(life_.absences, {}, [](auto& absence) { return absence.days.first; });
        std::ranges::sort(life_.payments, {}, &Payment::month);
        // What of that year's pay he keeps while he is on leave isn't known.
        if (start() == firstDay(1) && life_.cars.empty() && !keepsPremium() && dice_.percent(20))
            life_.formerLeave = {dice_.between(1, 60) / 2.0, 1000.0 * dice_.between(15, 50)};
        // What came later is drawn last: a seed keeps its lives.
        drawSeason();
        drawMoreHours();
        if (life_.contracts.size() > 1)
            happensToWhoIsBack();
        if (life_.contracts.front().byTheHour && dice_.percent(50))
            variesHours(life_.contracts.front());
        isAwayAfterHeLeft();
        driveALorry();
        sells();
        life_.hasFund = dice_.percent(15) && !life_.formerLeave;
        isHiredInSilence();
        isToldEvenLater();
        worksMoreEachMonth();
        Contract& last = life_.contracts.back();
        last.settledAlone = last.leavingTold != 0 && dice_.percent(40);
        lastsWholeMonths();
        leaveOutDoubts();
        return life_;
    }

    Life shortContracts()
    {
        Day day = dice_.dayBetween(firstDay(1), lastDay(10));
        const bool byTheHour = dice_.percent(30);
        const Terms usual = terms(monthOf(day), byTheHour);
        for (int left = dice_.between(2, 5); left > 0 && monthOf(day) < lastMonth; --left) {
            Contract drawn{.nature = dice_.percent(75) ? Nature::FixedTerm : Nature::Seasonal};
            drawn.byTheHour = byTheHour;
            drawn.hired = day;
            drawn.term =
                std::min(day + days(dice_.oneOf({0, 1, 4, 11, 25, 45, 80})), lastDay(lastMonth));
            drawn.reason = Leaving::EndOfTerm;
            drawn.terms = {dice_.percent(70) ? usual : terms(monthOf(day), byTheHour)};
            drawn.terms.front().from = monthOf(day);
            life_.contracts.push_back(drawn);
            const Month last = monthOf(*drawn.term);
            if (!byTheHour && *drawn.term + days(1) < lastDay(last) && dice_.percent(30)) {
                day = dice_.dayBetween(*drawn.term + days(1), lastDay(last));
                continue;
            }
            const Month next = last + dice_.oneOf({1, 1, 1, 2, 4});
            day = dice_.percent(40) ? firstDay(next)
                                    : dice_.dayBetween(firstDay(next), lastDay(next));
        }
        for (current_ = 0; current_ < life_.contracts.size(); ++current_) {
            if (dice_.percent(30))
                happensTo(contract());
        }
        // What happens in a month of two contracts would have to be told between them.
        const auto isShared = [this](Month month) {
            return std::ranges::count_if(life_.contracts, [=](const Contract& each) {
                       return monthOf(each.hired) <= month && month <= monthOf(*endOf(each));
                   }) > 1;
        };
        std::erase_if(life_.absences, [=](const Absence& absence) {
            return isShared(monthOf(absence.days.first)) || isShared(monthOf(absence.days.last)) ||
                   isShared(absence.told);
        });
        std::erase_if(life_.payments,
                      [=](const Payment& payment) { return isShared(payment.month); });
        std::ranges::sort(life_.absences, {}, [](auto& absence) { return absence.days.first; });
        std::ranges::sort(life_.payments, {}, &Payment::month);
        return life_;
    }

private:
    Contract& contract() { return life_.contracts[current_]; }
    Day start() { return contract().hired; }
    Day end()
    {
        const Contract& last = life_.contracts.back();
        return last.left        ? *last.left
               : last.prolonged ? *last.prolonged
               : last.term      ? *last.term
                                : lastDay(lastMonth);
    }

    double payFor(double hours, bool byTheHour)
    {
        // Most people earn between one and two minimum wages.
        const int steps = dice_.percent(75) ? dice_.between(0, 20) : dice_.between(20, 70);
        const double perHour = std::ceil(minimumWage * (1 + steps / 20.0) * 10) / 10;
        return byTheHour ? perHour : std::ceil(perHour * hours / 10) * 10;
    }

    Terms terms(Month from, bool byTheHour)
    {
        const Work& work = dice_.percent(60) ? fullTime : dice_.oneOf(otherHours);
        Terms terms{.from = from, .hours = work.hours, .pay = payFor(work.hours, byTheHour)};
        if (dice_.percent(30))
            terms.week = work.weeks[dice_.between(0, int(work.weeks.size()) - 1)];
        return terms;
    }

    void drawContract()
    {
        Contract drawn;
        const Month month = dice_.percent(60) ? 1 : dice_.between(1, 10);
        drawn.hired =
            dice_.percent(60) ? firstDay(month) : dice_.dayBetween(firstDay(month), lastDay(month));
        drawn.byTheHour = dice_.percent(10);
        drawn.terms = {terms(month, drawn.byTheHour)};
        const Day latest = lastDay(lastMonth);
        if (dice_.percent(25)) {
            drawn.nature = Nature::FixedTerm;
            drawn.term = endAfter(drawn.hired);
            if (*drawn.term < latest - days(31) && dice_.percent(20))
                drawn.prolonged = endAfter(*drawn.term);
            drawn.reason = Leaving::EndOfTerm;
        } else if (dice_.percent(35)) {
            drawn.left = endAfter(drawn.hired);
            drawn.reason = dice_.percent(50) ? Leaving::Resignation : Leaving::Dismissal;
        }
        if (drawn.left && monthOf(*drawn.left) < lastMonth && dice_.percent(15))
            drawn.leavingTold = monthOf(*drawn.left) + 1;
        life_.contracts = {drawn};
        const Day ended = end();
        if (ended < latest - days(40) && dice_.percent(20))
            returns(ended);
    }

    // The last day of a month, or any day.
    Day endAfter(Day start)
    {
        const Day latest = lastDay(lastMonth);
        const Day day = dice_.dayBetween(std::min(start + days(14), latest), latest);
        return dice_.percent(50) ? lastDay(monthOf(day)) : day;
    }

    void returns(Day ended)
    {
        const Month month = dice_.between(monthOf(ended) + 1, lastMonth);
        Contract again{.hired = dice_.percent(60)
                                    ? firstDay(month)
                                    : dice_.dayBetween(firstDay(month), lastDay(month))};
        again.terms = {terms(month, false)};
        life_.contracts.push_back(again);
    }

    void happens()
    {
        const Day ended = contract().left.value_or(
            contract().prolonged.value_or(contract().term.value_or(lastDay(lastMonth))));
        const Day day = dice_.dayBetween(start(), ended);
        const Month month = monthOf(day);
        switch (dice_.between(0, 11)) {
        case 0:
        case 1:
            return isAway(Away::UnpaidAbsence, day, ended, {1, 1, 2, 3, 5, 12, 30});
        case 2:
        case 3:
            return isAway(Away::Illness, day, ended, {2, 3, 5, 5, 12, 26, 60});
        case 4:
            return isAway(Away::WorkAccident, day, ended, {3, 12, 40});
        case 5:
        case 6:
        case 7:
            return isAway(Away::PaidLeave, day, ended, {1, 2, 5, 5, 12, 12, 19});
        case 8:
            return changes(month, ended);
        case 9:
            return isGivenMoney(month);
        case 10:
            return isGivenMoney(month);
        case 11:
            if (dice_.percent(50))
                return drives(month, ended);
            if (start() <= firstDay(month) && lastDay(month) <= ended &&
                std::ranges::count(life_.secondPayslips, month) == 0)
                life_.secondPayslips.push_back(month);
        }
    }

    void isAway(Away kind, Day day, Day ended, std::initializer_list<int> lengths)
    {
        Absence absence{.kind = kind};
        const int length = lengths.begin()[dice_.between(0, int(lengths.size()) - 1)];
        // Leave starts on a Monday, unless it is short.
        const weekday asked(day);
        absence.days.first = length >= 5 && kind == Away::PaidLeave
                                 ? std::max(start(), day - (asked - Monday))
                                 : day;
        absence.halfDay = length == 1 && dice_.percent(30);
        // Stoppages alone start on days off too.
        if (kind == Away::PaidLeave || kind == Away::UnpaidAbsence || absence.halfDay) {
            while (absence.days.first < ended && !worksOn(contract(), absence.days.first))
                absence.days.first += days(1);
        }
        absence.days.last = std::min(ended, absence.days.first + days(length - 1));
        const Month month = monthOf(absence.days.first);
        if (kind == Away::UnpaidAbsence && absence.days.first < absence.days.last &&
            monthOf(absence.days.last) == month)
            absence.halfDay = dice_.percent(20);
        if (month < monthOf(ended) && dice_.percent(15))
            absence.told = month + 1;
        const auto overlaps = [&](const Absence& other) {
            return absence.days.first <= other.days.last && other.days.first <= absence.days.last;
        };
        if (std::ranges::none_of(life_.absences, overlaps))
            life_.absences.push_back(absence);
    }

    void drawSeason()
    {
        for (Contract& contract : life_.contracts) {
            const bool again = &contract != &life_.contracts.front();
            if (again && monthOf(contract.hired) < lastMonth && dice_.percent(40)) {
                contract.nature = Nature::FixedTerm;
                contract.term = endAfter(contract.hired);
                contract.reason = Leaving::EndOfTerm;
            }
            if (contract.nature == Nature::FixedTerm && dice_.percent(40))
                contract.nature = Nature::Seasonal;
        }
        if (dice_.percent(30)) {
            for (Payment& payment : life_.payments) {
                if (payment.kind == Extra::Premium)
                    payment.kind = Extra::Seniority;
            }
        }
    }

    void happensToWhoIsBack()
    {
        current_ = 1;
        happensTo(contract());
        std::ranges::sort(life_.absences, {}, [](auto& absence) { return absence.days.first; });
        std::ranges::sort(life_.payments, {}, &Payment::month);
    }

    void happensTo(const Contract& contract)
    {
        const Day ended = endOf(contract).value_or(lastDay(lastMonth));
        const Day day = dice_.dayBetween(contract.hired, ended);
        switch (dice_.between(0, 5)) {
        case 0:
            isAway(Away::UnpaidAbsence, day, ended, {1, 2, 5, 12});
            break;
        case 1:
            isAway(Away::Illness, day, ended, {3, 5, 12, 26});
            break;
        case 2:
            isAway(Away::PaidLeave, day, ended, {1, 2, 5, 5, 12});
            break;
        case 3:
            isGivenMoney(monthOf(day));
            break;
        default:
            return;
        }
    }

    // Who is paid by the hour does so.
    bool keepsPremium()
    {
        return contract().byTheHour &&
               std::ranges::count(life_.payments, Extra::Premium, &Payment::kind) != 0;
    }

    // Nobody knew yet that he had left.
    void isAwayAfterHeLeft()
    {
        current_ = 0;
        if (contract().leavingTold == 0 || !dice_.percent(40))
            return;
        const Day last = lastDay(monthOf(*contract().left));
        if (*contract().left == last)
            return;
        constexpr Away kinds[] = {Away::UnpaidAbsence, Away::Illness, Away::WorkAccident};
        isAway(dice_.oneOf(kinds), dice_.dayBetween(*contract().left - days(3), last), last,
               {2, 3, 5, 12, 26});
        std::ranges::sort(life_.absences, {}, [](auto& absence) { return absence.days.first; });
    }

    // Nothing else happened to him before the company's payroll heard of him.
    void isHiredInSilence()
    {
        Contract& contract = life_.contracts.front();
        const Month told = monthOf(contract.hired) + dice_.between(1, 3);
        const auto isLater = [=](const auto& month) { return month > told; };
        const auto startsLater = [=](const auto& fact) { return monthOf(fact.days.first) > told; };
        const bool isSilent =
            told <= lastMonth && !life_.planned && !life_.formerLeave && contract.free.empty() &&
            monthOf(endOf(contract).value_or(lastDay(lastMonth))) > told &&
            std::ranges::all_of(contract.terms | std::views::drop(1), isLater, &Terms::from) &&
            std::ranges::all_of(life_.absences, startsLater) &&
            std::ranges::all_of(life_.cars, startsLater) &&
            std::ranges::all_of(life_.payments, isLater, &Payment::month) &&
            std::ranges::all_of(life_.moreHours, isLater, &MoreHours::month) &&
            std::ranges::all_of(life_.secondPayslips, isLater);
        if (isSilent && dice_.percent(30))
            contract.hiredTold = told;
    }

    // Up to four months late, while he is there.
    void isToldEvenLater()
    {
        if (!dice_.percent(40))
            return;
        for (Absence& absence : life_.absences) {
            if (absence.told == 0)
                continue;
            const auto his = std::ranges::find_if(life_.contracts, [&](const Contract& contract) {
                return isEmployedOn(contract, absence.days.first);
            });
            if (his == life_.contracts.end())
                continue;
            const Month last = monthOf(endOf(*his).value_or(lastDay(lastMonth)));
            absence.told =
                std::max(absence.told, std::min(last, absence.told + dice_.between(0, 3)));
        }
    }

    // A week of two plannings may have overtime by itself: the user is asked whether what he typed
    // is the same.
    // A season from the 12th to the 11th: its end moves to the next such day.
    void lastsWholeMonths()
    {
        Contract& last = life_.contracts.back();
        const year_month_day hired(last.hired);
        if (!last.term || last.prolonged || last.left || hired.day() > day(28) ||
            !dice_.percent(40))
            return;
        Day end = last.hired - days(1);
        for (int count = 1; end < *last.term; ++count)
            end = Day(hired + months(count)) - days(1);
        if (end <= lastDay(lastMonth))
            last.term = end;
    }

    void leaveOutDoubts()
    {
        std::erase_if(life_.moreHours, [this](const MoreHours& more) {
            return life_.planned &&
                   std::ranges::any_of(life_.contracts, [&](const Contract& contract) {
                       return std::ranges::count(contract.terms | std::views::drop(1), more.month,
                                                 &Terms::from) != 0;
                   });
        });
    }

    void driveALorry()
    {
        constexpr double hoursOfDrivers = 169;
        const bool drives = dice_.percent(30);
        for (Contract& contract : life_.contracts) {
            for (Terms& terms : contract.terms)
                terms.drives = drives && terms.hours == hoursOfDrivers;
        }
    }

    // With a salary for the same work all along: an hour of overtime has another price then.
    void sells()
    {
        const Contract& only = life_.contracts.front();
        const bool isSimple = life_.contracts.size() == 1 && !only.byTheHour &&
                              life_.moreHours.empty() && life_.secondPayslips.empty() &&
                              std::ranges::all_of(only.terms, [](const Terms& terms) {
                                  return terms.hours <= fullTime.hours;
                              });
        if (!isSimple || !dice_.percent(25))
            return;
        std::erase_if(life_.payments,
                      [](const Payment& payment) { return payment.kind == Extra::Bonus; });
        const Month last = monthOf(endOf(only).value_or(lastDay(lastMonth)));
        for (Month month = monthOf(only.hired); month <= last; ++month) {
            if (dice_.percent(60))
                life_.payments.push_back({.kind = Extra::Commission,
                                          .month = month,
                                          .amount = 10.0 * dice_.between(1, 100)});
        }
        std::ranges::sort(life_.payments, {}, &Payment::month);
    }

    void drawMoreHours()
    {
        if (contract().byTheHour || !dice_.percent(25))
            return;
        const Month first = monthOf(start());
        const Month last = monthOf(endOf(contract()).value_or(lastDay(lastMonth)));
        for (int times = dice_.between(1, 3); times > 0; --times) {
            MoreHours more{.month = dice_.between(first, last),
                           .hours = dice_.between(1, 32) / 2.0};
            if (termsOf(contract(), more.month).hours >= fullTime.hours && dice_.percent(30))
                more.stillMore = dice_.between(1, 16) / 2.0;
            worksMore(more);
        }
        std::ranges::sort(life_.moreHours, {}, &MoreHours::month);
    }

    void worksMore(const MoreHours& more)
    {
        const auto takesItsMonth = [&](const Absence& absence) {
            return absence.days.last - absence.days.first > weeks(1) &&
                   monthOf(absence.days.first) <= more.month &&
                   more.month <= monthOf(absence.days.last);
        };
        if (std::ranges::none_of(life_.absences, takesItsMonth) &&
            std::ranges::count(life_.moreHours, more.month, &MoreHours::month) == 0)
            life_.moreHours.push_back(more);
    }

    // As his team does: his leave has some of these hours.
    void worksMoreEachMonth()
    {
        const Contract& only = life_.contracts.front();
        const bool sells = std::ranges::count(life_.payments, Extra::Commission, &Payment::kind);
        if (life_.contracts.size() > 1 || only.byTheHour || sells || !dice_.percent(15))
            return;
        const Month last = monthOf(endOf(only).value_or(lastDay(lastMonth)));
        for (Month month = monthOf(only.hired); month <= last; ++month)
            worksMore({.month = month, .hours = dice_.between(8, 24) / 2.0});
        std::ranges::sort(life_.moreHours, {}, &MoreHours::month);
    }

    // A student or a cashier may work half of his contract's hours, or more than these.
    void variesHours(const Contract& contract)
    {
        const Month last = monthOf(endOf(contract).value_or(lastDay(lastMonth)));
        const int least = dice_.oneOf({-80, -40, -5});
        for (Month month = monthOf(contract.hired); month <= last; ++month) {
            const double hours = termsOf(contract, month).hours;
            const bool isPartTime = hours < fullTime.hours;
            const int percent = dice_.between(least, isPartTime ? 30 : 0);
            const bool isWhole = contract.hired <= firstDay(month) && month < last;
            const auto isAwayThen = [&](const Absence& absence) {
                return monthOf(absence.days.first) <= month &&
                       month <= std::max(absence.told, monthOf(absence.days.last));
            };
            if (isWhole && std::ranges::none_of(life_.absences, isAwayThen) && percent != 0)
                life_.moreHours.push_back({month, std::round(hours * percent / 100)});
        }
    }

    // A raise, new hours, or another planning.
    void changes(Month month, Day ended)
    {
        std::vector<Terms>& his = contract().terms;
        if (his.size() > 1 || month <= his.back().from || month > monthOf(ended))
            return;
        Terms next = his.back();
        next.from = month;
        if (dice_.percent(60))
            next.pay = std::ceil(next.pay * (100 + dice_.between(1, 10)) / 10) / 10;
        else
            next = terms(month, contract().byTheHour);
        his.push_back(next);
    }

    void isGivenMoney(Month month)
    {
        constexpr Extra kinds[] = {Extra::Bonus, Extra::YearlyBonus, Extra::Premium};
        const Extra kind = dice_.oneOf(kinds);
        if (std::ranges::any_of(life_.payments, [=](const Payment& other) {
                return other.kind == kind && other.month == month;
            }))
            return;
        const int amount = kind == Extra::Premium ? dice_.between(2, 30) : dice_.between(5, 300);
        life_.payments.push_back({.kind = kind, .month = month, .amount = 10.0 * amount});
    }

    void drives(Month month, Day ended)
    {
        if (!life_.cars.empty())
            return;
        const Day first = std::max(start(), firstDay(month));
        const Day last = dice_.percent(50) ? ended : lastDay(dice_.between(month, monthOf(ended)));
        life_.cars.push_back({{first, std::min(last, ended)}, 10.0 * dice_.between(10, 50)});
    }

    Dice dice_;
    Life life_;
    std::size_t current_ = 0; // of his contracts
};

} // namespace

Life drawLife(std::uint64_t seed)
{
    return Drawing(seed).life();
}

Life drawShortContracts(std::uint64_t seed)
{
    return Drawing(seed).shortContracts();
}

} // namespace ravo::law
