#include "law/law.h"

#include "scenarios/lawful_year.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <numeric>
#include <ranges>
#include <span>

namespace ravo::law {
namespace {

using std::chrono::days;
using test::cents;

// Of a struct of numbers, each of them.
template <typename T>
T sum(const T& one, const T& other, double sign = 1)
{
    using Numbers = std::array<double, sizeof(T) / sizeof(double)>;
    Numbers numbers = std::bit_cast<Numbers>(one);
    std::ranges::transform(numbers, std::bit_cast<Numbers>(other), numbers.begin(),
                           [=](double a, double b) { return a + sign * b; });
    return std::bit_cast<T>(numbers);
}

bool isFree(const Contract& contract, Day day)
{
    return contract.freeWeek == Week{} && std::ranges::any_of(contract.free, [=](const Days& free) {
               return free.first <= day && day <= free.last;
           });
}

// Sunday or, of a week whose Sunday he works, another day off (Cass. soc.): the last one that is no
// public holiday.
bool isWeeklyRest(const Contract& contract, Day day)
{
    const Day sunday = day + (std::chrono::Sunday - std::chrono::weekday(day));
    Day rest = sunday;
    if (hoursOn(contract, sunday) > 0) {
        for (Day each = sunday - days(6); each < sunday; each += days(1)) {
            if (hoursOn(contract, each) == 0 && (rest == sunday || !isPublicHoliday(each)))
                rest = each;
        }
    }
    return day == rest;
}

bool worksInItsWeek(const Contract& contract, Day day)
{
    const Day sunday = day + (std::chrono::Sunday - std::chrono::weekday(day));
    for (Day each = sunday - days(6); each <= sunday; each += days(1)) {
        if (worksOn(contract, each))
            return true;
    }
    return false;
}

bool isStopped(const Life& life, Day day)
{
    return std::ranges::any_of(life.absences, [=](const Absence& absence) {
        return (absence.kind == Away::Illness || absence.kind == Away::WorkAccident) &&
               absence.days.first <= day && day <= absence.days.last;
    });
}

// Of the days off that a leave takes.
enum class Counted { WithTheDayBefore, ByTheirDate };

// Leave takes the days of the week but the one of rest and public holidays, from the first day that
// he would have worked to the eve of his return, within his contract (L3141-3; Cass. soc.). Those
// that he wouldn't have worked are taken in the month of the day before them that he would. Leave
// is settled before it starts (L3141-16): a week that he has later doesn't change its days. A
// public holiday without any work in its week ends the leave as work does, until he works again.
// So does a stoppage, whose days are none of his leave.
double leaveDays(const Life& life, Contract contract, const Absence& leave, Month month,
                 Counted counted = Counted::WithTheDayBefore)
{
    Day last = leave.days.last;
    while (last > leave.days.first && !worksOn(contract, last))
        last -= days(1);
    const auto known = [&contract](Month then) {
        Contract known = contract;
        std::erase_if(known.terms, [=](const Terms& terms) { return terms.from > then; });
        return known;
    };
    const Contract now = known(month);
    contract = known(std::max(leave.told, monthOf(last)));
    double taken = 0;
    Month of = 0;
    bool afterHoliday = false;
    for (Day day = leave.days.first;
         day <= leave.days.last || (of != 0 && !leave.halfDay && !worksOn(now, day));
         day += days(1)) {
        if (day > leave.days.last && isStopped(life, day))
            break;
        if (worksOn(contract, day)) {
            if (day > leave.days.last)
                break;
            of = monthOf(day);
            afterHoliday = false;
        } else if (hoursOn(contract, day) > 0 && !worksInItsWeek(contract, day)) {
            afterHoliday = true;
        }
        const Month its = of != 0 && counted == Counted::ByTheirDate ? monthOf(day) : of;
        taken += its == month && !afterHoliday && isEmployedOn(contract, day) &&
                 !isPublicHoliday(day) && !isFree(contract, day) && !isWeeklyRest(contract, day);
    }
    return leave.halfDay ? taken / 2 : taken;
}

// --- What a month brings by the facts that are known

double paid(const Life& life, Extra kind, Month month)
{
    double sum = 0;
    for (const Payment& payment : life.payments) {
        if (payment.kind == kind && payment.month == month)
            sum += payment.amount;
    }
    return sum;
}

double premiumIn(const Life& life, Month hired, Month month)
{
    double premium = 0;
    for (const Payment& payment : life.payments) {
        const bool isMonthly = payment.kind == Extra::Premium || payment.kind == Extra::Seniority;
        if (isMonthly && hired <= payment.month && payment.month <= month)
            premium = payment.amount;
    }
    return premium;
}

double carIn(const Life& life, Month month)
{
    double value = 0;
    for (const Car& car : life.cars) {
        if (monthOf(car.days.first) <= month && month <= monthOf(car.days.last))
            value += car.value;
    }
    return value;
}

// The hours of a contract above the legal ones are overtime, at 25 % (L3121-28, L3121-36). Those of
// a lorry driver have that premium, and are none (L3121-13, Code des transports, D3312-45).
double overtimeOf(const Terms& terms)
{
    return std::max(0.0, terms.hours - legalHours);
}

// Hours beyond the contract, at the price of an hour without its premium.
struct PaidMore {
    double hours = 0, overtime = 0;
    double pay = 0;
};

// Other working days from the middle of a week on may give it more hours than either planning has.
// Those of a generated planning are known. Where the hours of his contract change too, each salary
// pays those of its days, and a remark names the premium to type.
// A public holiday off is no work.
struct MoreInAWeek {
    double hours = 0;
    double dearer = 0; // of them, those beyond the first eight of overtime (L3121-36)
};

MoreInAWeek moreInTheWeekOfAChange(const Life& life, const Contract& contract, Month month)
{
    const Day first = firstDay(month),
              monday = first - (std::chrono::weekday(first) - std::chrono::Monday);
    const Terms& terms = termsOf(contract, month);
    if (!life.planned || contract.byTheHour || terms.from != month || monday < contract.hired ||
        terms.hours < legalHours || termsOf(contract, month - 1).hours != terms.hours)
        return {};
    double hours = 0, before = 0, since = 0;
    for (int rank = 0; rank < 7; ++rank) {
        const Day day = monday + days(rank);
        hours += isPublicHoliday(day) ? 0 : hoursOn(contract, day);
        before += hoursOn(contract, monday - days(7 - rank));
        since += hoursOn(contract, monday + days(7 + rank));
    }
    constexpr double legalWeek = legalHours * 12 / 52, firstOnes = 8;
    const double usual = std::max({before, since, legalWeek});
    const double more = std::max(0.0, cents(hours - usual));
    return {more, std::clamp(cents(hours - legalWeek - firstOnes), 0.0, more)};
}

PaidMore paidMore(const Life& life, const Contract& contract, const Terms& terms, Month month)
{
    const bool isHourly = contract.byTheHour;
    PaidMore paid;
    // With what he sold by his own work.
    const double price = terms.pay / (isHourly ? 1 : terms.hours + 0.25 * overtimeOf(terms)) +
                         law::paid(life, Extra::Commission, month) / terms.hours;
    for (const auto& [of, hours, stillMore] : life.moreHours) {
        if (of != month || hours < 0)
            continue;
        paid.hours += hours + stillMore;
        if (terms.hours < legalHours) {
            // 10 % up to a tenth of the contract's, and 25 % beyond (L3123-29).
            const double first = std::min(hours, terms.hours / 10);
            paid.pay += price * (1.1 * first + 1.25 * (hours - first));
        } else {
            // 25 % for the first eight of a week, and 50 % beyond (L3121-36).
            paid.overtime += hours + stillMore;
            paid.pay += price * (1.25 * hours + 1.5 * stillMore);
        }
    }
    const auto [hours, dearer] = moreInTheWeekOfAChange(life, contract, month);
    paid.hours += hours;
    paid.overtime += hours;
    paid.pay += price * (1.25 * hours + 0.25 * dearer);
    return paid;
}

struct Brought {
    double salary = 0;
    double premium = 0, car = 0;
    double leaveDays = 0;
    double leaveHours = 0;   // that he was to work
    double moreForLeave = 0; // what it takes beyond its part of 26 days, when he works on none
    double hours = 0;
    double usual = 0; // hours, had he worked those of his contract
    double away = 0;  // likewise, without leave

    double months = 0; // worked, or what the law takes as work (L3141-5)
    double weeks = 0;  // likewise
    double allWeeks = 0;
    double illness = 0; // months of it
    double illWeeks = 0;
    double lostPay = 0; // which leave takes into account

    double employed = 0, ceiling = 0, paidHours = 0, overtime = 0, overtimePay = 0;
    double equivalent = 0;
};

// Who works on no day has no salary, but for public holidays: leave replaces all the rest. One that
// is the same all year also pays the weeks without hours.
double leaveWithoutWork(const Life& life, const Contract& contract, Month month)
{
    double onLeave = 0, holidays = 0;
    for (Day day = firstDay(month); day < firstDay(month + 1); day += days(1)) {
        const double hours = isEmployedOn(contract, day) ? hoursOn(contract, day) : 0;
        const bool isWeekday = std::chrono::weekday(day).iso_encoding() < 6;
        if (isWeekday && isEmployedOn(contract, day) && isFree(contract, day))
            return 0;
        const auto absence = std::ranges::find_if(life.absences, [=](const Absence& each) {
            return !each.halfDay && each.days.first <= day && day <= each.days.last;
        });
        const bool isAway = absence != life.absences.end();
        if (isAway && absence->kind != Away::PaidLeave)
            continue;
        if (isPublicHoliday(day))
            holidays += hours;
        else if (isAway)
            onLeave += hours;
        else if (hours > 0)
            return 0;
    }
    return onLeave == 0 ? 0 : onLeave / (onLeave + holidays);
}

bool isAwayAllOf(const Life& life, Month month)
{
    for (Day day = firstDay(month); day < firstDay(month + 1); day += days(1)) {
        const std::chrono::weekday weekday(day);
        if (weekday != std::chrono::Saturday && weekday != std::chrono::Sunday &&
            std::ranges::none_of(life.absences, [=](const Absence& absence) {
                return absence.kind != Away::PaidLeave && absence.days.first <= day &&
                       day <= absence.days.last;
            }))
            return false;
    }
    return true;
}

// There is overtime in the part of the salary that is paid.
template <typename T>
void payHours(T& to, const Terms& terms, double hours, double pay)
{
    const double more = overtimeOf(terms);
    to.paidHours += hours;
    if (terms.drives) {
        to.equivalent += hours * more / terms.hours;
        return;
    }
    to.overtime += hours * more / terms.hours;
    to.overtimePay += pay * 1.25 * more / (legalHours + 1.25 * more);
}

// A public holiday that he doesn't work is paid to him after three months, and on the 1st of May
// (L3133-3, L3133-5). A month's salary has them all.
double unpaidHoliday(const Life& life, const Contract& contract, Day day)
{
    using namespace std::chrono;
    const year_month_day date(day), hired(contract.hired);
    const bool isAway = std::ranges::any_of(life.absences, [=](const Absence& absence) {
        return absence.days.first <= day && day <= absence.days.last;
    });
    return contract.byTheHour && isEmployedOn(contract, day) && isPublicHoliday(day) && !isAway &&
                   date.month() / date.day() != May / 1 && day < Day(hired + months(3))
               ? hoursOn(contract, day)
               : 0;
}

// What a salary that is the same all year pays of a month that he begins or ends, as the guide
// says.
double partOfWeekdays(const Contract& contract, Month month)
{
    double all = 0, his = 0;
    for (Day day = firstDay(month); day < firstDay(month + 1); day += days(1)) {
        const bool counts = std::chrono::weekday(day).iso_encoding() < 6;
        all += counts;
        his += counts && isEmployedOn(contract, day);
    }
    return his / all;
}

Brought broughtBy(const Life& life, const Contract& contract, Month hired, Month month)
{
    // Public holidays count as other days, for his month and for his absences.
    double planned = 0, employed = 0, daysEmployed = 0, daysAway = 0, allWeeks = 0, illWeeks = 0;
    double unpaidHolidays = 0;
    for (Day day = firstDay(month); day < firstDay(month + 1); day += days(1)) {
        planned += hoursOn(contract, day);
        employed += isEmployedOn(contract, day) ? hoursOn(contract, day) : 0;
        daysEmployed += isEmployedOn(contract, day);
        allWeeks += isEmployedOn(contract, day) ? partOfWeek(contract, day) : 0;
        unpaidHolidays += unpaidHoliday(life, contract, day);
    }
    // A month that plans nothing for him has the hours of any other, if he is away for all of it.
    const Terms& terms = termsOf(contract, month);
    const bool isLost = !contract.free.empty() && planned == 0 && isAwayAllOf(life, month);
    const double monthDays = (firstDay(month + 1) - firstDay(month)).count();
    if (isLost)
        planned = employed = terms.hours;
    std::array<double, 4> away{};
    double wholeDaysUnpaid = 0, weeks = allWeeks;
    for (const Absence& absence : life.absences) {
        const double part = absence.halfDay ? 0.5 : 1;
        const bool isPaidTwice =
            absence.told <= month && std::ranges::count(life.secondPayslips, month) != 0;
        double hours = 0, withheld = 0, length = 0;
        // A payslip that withholds none of his hours has all its days (CSS, R242-2).
        const auto endPayslip = [&] {
            const bool isPaid = absence.kind == Away::PaidLeave && !life.hasFund;
            if (!isPaid && !absence.halfDay && withheld != 0)
                daysAway += length;
            withheld = length = 0;
        };
        for (Day day = std::max(absence.days.first, firstDay(month));
             day <= absence.days.last && monthOf(day) == month; day += days(1)) {
            if (!isEmployedOn(contract, day))
                continue;
            const double ofDay = isLost ? terms.hours / monthDays : hoursOn(contract, day);
            // A public holiday is paid within his leave too (L3133-3, L3133-5).
            const bool isPaid =
                absence.kind == Away::PaidLeave && ofDay != 0 && isPublicHoliday(day);
            hours += isPaid ? 0 : ofDay;
            withheld += isPaid ? 0 : ofDay;
            length += isPaid ? 0 : 1;
            const double ofWeek =
                hoursOn(contract, day) == 0 ? 0 : part * partOfWeek(contract, day);
            weeks -= absence.kind == Away::UnpaidAbsence ? ofWeek : 0;
            illWeeks += absence.kind == Away::Illness ? ofWeek : 0;
            if (isPaidTwice && day == firstDay(month) + days(14))
                endPayslip();
        }
        endPayslip();
        away[std::size_t(absence.kind)] += part * hours;
        wholeDaysUnpaid += absence.kind == Away::UnpaidAbsence && !absence.halfDay ? hours : 0;
    }
    if (daysEmployed == 0)
        return {};
    if (life.hasFund) // for his employer his leave is hours without pay
        away[std::size_t(Away::UnpaidAbsence)] +=
            std::exchange(away[std::size_t(Away::PaidLeave)], 0.0);
    const auto [unpaid, ill, injured, onLeave] = away;
    double worked = employed - unpaid - ill - injured; // or on leave
    // A salary that is the same all year pays the hours of the contract each month, or those of a
    // month that has more: an absence takes its part of these, and at most all of them.
    const double hisHours = employed;
    if (!contract.free.empty() && (employed != planned || !isAwayAllOf(life, month))) {
        const double away = employed - worked;
        planned = employed == planned ? std::max(terms.hours, planned) : terms.hours;
        employed = planned * partOfWeekdays(contract, month);
        worked = std::max(employed - away, 0.0);
    }

    Brought brought;
    // A month's salary doesn't depend on its days (L3242-1). So what he doesn't work of it, by an
    // absence, a hiring or a departure, costs its part of the hours of that month (Cass. soc.).
    const double hour =
        contract.byTheHour ? paidFor(terms, terms.hours) / terms.hours : terms.pay / planned;
    brought.usual = worked - onLeave;
    brought.leaveHours = onLeave;
    brought.hours = brought.usual - unpaidHolidays;
    brought.away = unpaid + ill + injured;
    for (const MoreHours& fewer : life.moreHours)
        brought.hours += fewer.month == month ? std::min(fewer.hours, 0.0) : 0;
    brought.salary = cents(contract.byTheHour ? paidFor(terms, brought.hours) : hour * worked);
    // In full, whatever part of the month he works, as the guide says.
    brought.premium = premiumIn(life, hired, month);
    brought.car = carIn(life, month);
    for (const Absence& absence : life.absences)
        brought.leaveDays += absence.kind == Away::PaidLeave && !life.hasFund
                                 ? leaveDays(life, contract, absence, month)
                                 : 0;

    if (const double alone = life.hasFund ? 0 : leaveWithoutWork(life, contract, month)) {
        // A day off that opens the next month is of the salary of that one.
        double ofTheMonth = 0;
        for (const Absence& absence : life.absences)
            ofTheMonth += absence.kind == Away::PaidLeave
                              ? leaveDays(life, contract, absence, month, Counted::ByTheirDate)
                              : 0;
        brought.moreForLeave = brought.salary * alone - ofTheMonth * terms.pay / 26;
    }

    // An incomplete month counts by calendar days, as the guide says, and an absence takes no more
    // than its part of that (L3141-6). A day that he worked a part of is a day of work.
    const double ofHisDays = daysEmployed == monthDays ? employed : hisHours;
    const double share = ofHisDays == 0 ? 0 : daysEmployed / monthDays / ofHisDays;
    if (!life.hasFund) {
        brought.months = daysEmployed / monthDays - share * wholeDaysUnpaid;
        brought.weeks = weeks;
        brought.allWeeks = allWeeks;
        brought.illWeeks = illWeeks;
        brought.illness = share * ill;
    }
    // A work accident counts as worked, and illness at 80 % (L3141-24, I, 3° and 4°).
    const double lost = brought.away > employed ? employed / brought.away : 1;
    brought.lostPay = hour * lost * (injured + 0.8 * ill);

    // A part-timer has his part of the ceiling, and days without any pay have none (CSS, R242-2).
    brought.employed = daysEmployed / monthDays;
    brought.ceiling = (daysEmployed - (brought.car != 0 ? 0 : daysAway)) / monthDays *
                      std::min(1.0, terms.hours / legalHours);
    payHours(brought, terms, contract.byTheHour ? brought.hours : terms.hours * worked / planned,
             hour * (contract.byTheHour ? brought.hours : worked));
    return brought;
}

// --- Leave

struct LeaveYear {
    double months = 0, weeks = 0, allWeeks = 0, illness = 0, illWeeks = 0; // of work, as above
    double pay = 0;                // of which leave is the tenth
    double premiums = 0, cars = 0; // likewise, unless he has them on leave too
    double once = 0;               // what no leave lowers, and no tenth counts while he stays
    double more = 0;               // days that come with what he took of them in the winter
    double beyond = 0; // of its months, what whole ones from date to date are less (L3141-3)
    double taken = 0;
    double paid = 0; // for what was taken

    // 2.5 days a month (L3141-3), which an absence lowers no more than in proportion (L3141-6); 2
    // for a month of illness (L3141-5-1).
    static double earnedIn(double worked, double ill)
    {
        return 2.5 * std::min(12.0, worked) - 0.5 * ill;
    }
    double earned() const { return earnedIn(months - beyond, illness); }
    // In the end four weeks make a month too (L3141-4), of which an absence takes no more than its
    // part (L3141-6).
    double monthsOfWeeks() const
    {
        const auto months = [](double each) { return std::floor(each / 4 + 1e-6); };
        const double share = allWeeks > 0 ? weeks / allWeeks : 0;
        return std::max(months(weeks), std::min(12.0, months(allWeeks)) * share);
    }
    // A part of a day is a day (L3141-7).
    double entitled() const { return std::ceil(exactly() - 1e-6); }
    double exactly() const
    {
        const double byWeeks = earnedIn(monthsOfWeeks(), illWeeks / 4);
        return std::max(earned(), byWeeks);
    }
    double left() const { return entitled() + more - taken; }

    // A day is paid by the better of the tenth, which stands for all days of the year, and of what
    // he would have had at work (L3141-24). What he has meanwhile doesn't count (L3141-25).
    struct Kept {
        bool premium = false;
        bool car = false;
    };
    double day(double daysOfYear, double atWork, Kept kept) const
    {
        const double tenth = (pay + (kept.premium ? 0 : premiums) + (kept.car ? 0 : cars)) / 10;
        return daysOfYear > 0 ? std::max(atWork, tenth / daysOfYear) : atWork;
    }
};

// From June to May (R3141-4). The first is that of the former leave.
std::size_t leaveYearOf(Month month)
{
    return (month + 18) / 12;
}

// A fixed-term contract that becomes permanent goes on, and pays neither its leave (L1242-16) nor
// its end (L1243-8).
bool goesOn(const Contract& contract, const Contract& next)
{
    return contract.nature != Nature::Permanent && next.nature == Nature::Permanent &&
           endOf(contract) && *endOf(contract) + days(1) == next.hired;
}

Day aMonthAfter(Day day)
{
    const std::chrono::year_month_day same =
        std::chrono::year_month_day(day) + std::chrono::months(1);
    return same.ok() ? Day(same) : Day(same.year() / same.month() / std::chrono::last);
}

// By their own lengths, the parts of the first and of the last month may be more than one.
double beyondWholeMonths(Day first, Day after)
{
    const std::chrono::year_month_day from(first), to(after);
    const auto lengthOf = [](Day day) {
        return double((firstDay(monthOf(day) + 1) - firstDay(monthOf(day))).count());
    };
    const double before = double(unsigned(from.day())) - 1;
    return from.day() == to.day()
               ? std::max(0.0, before / lengthOf(after) - before / lengthOf(first))
               : 0;
}

// --- Payslips

Month leavingTold(const Contract& contract)
{
    return contract.leavingTold != 0 ? contract.leavingTold : monthOf(*contract.left);
}

Life asKnownIn(Life life, Month month)
{
    std::erase_if(life.absences, [=](const Absence& absence) { return absence.told > month; });
    for (Contract& contract : life.contracts) {
        if (contract.left && leavingTold(contract) > month)
            contract.left = {};
        const Month agreed = std::max(month, contract.terms.front().from);
        std::erase_if(contract.terms, [=](const Terms& terms) { return terms.from > agreed; });
    }
    return life;
}

// With one employer, without a break that pays the leave.
class Employment {
public:
    explicit Employment(Day hired) : hired_(hired) {}

    // Its pay held what he has each month, as the first one here tells it.
    void keeps(const FormerLeave& leave, const Brought& first)
    {
        const double premiums = 12 * first.premium, cars = 12 * first.car;
        years_.front() = {
            .months = 12, .pay = leave.pay - premiums - cars, .premiums = premiums, .cars = cars};
        years_.front().taken = years_.front().entitled() - leave.left;
    }

    void beginContract()
    {
        settled_.clear();
        replaced_.clear();
        sales_.clear();
        paid_.clear();
        gross_ = endOfContract_ = untaken_ = 0;
    }

    // A payslip gives what its month brings, and what is learnt of earlier ones at their price.
    // `of` is the last month of the contract, once it has ended.
    Due payslip(const Life& life, const Contract& contract, Month month, Month of, bool paysExtras)
    {
        std::vector<Brought> learnt;
        Brought all;
        settled_.resize(month + 1);
        for (Month each = monthOf(contract.hired); each <= month; ++each) {
            const Brought brought = broughtBy(life, contract, monthOf(hired_), each);
            learnt.push_back(sum(brought, settled_[each], -1));
            all = sum(all, learnt.back());
            settled_[each] = brought;
        }

        // A year that is over was due in whole days, and still is. What is learnt late of it comes
        // before its days are priced.
        double earned = 0, earnedBefore = 0;
        const std::size_t current = leaveYearOf(of);
        const auto learn = [&](bool ofCurrent) {
            for (Month each = monthOf(contract.hired); const Brought& brought : learnt) {
                const std::size_t rank = leaveYearOf(each++);
                if ((rank >= current) != ofCurrent)
                    continue;
                LeaveYear& year = years_[rank];
                const auto days = [&] { return ofCurrent ? year.earned() : year.entitled(); };
                const double known = days();
                year.months += brought.months;
                year.weeks += brought.weeks;
                year.allWeeks += brought.allWeeks;
                year.illness += brought.illness;
                year.illWeeks += brought.illWeeks;
                earned += days() - known;
                earnedBefore += ofCurrent ? 0 : days() - known;
            }
        };
        learn(false);

        // A month has 26 working days on average. Leave replaces the salary and the premium, but
        // who is paid by the hour has no hours on leave, and keeps his premium. Days that are
        // learnt late have the salary of their month, and the hours of the payslip that pays them.
        splitLeave(month, leaveYearOf(of), learnt);
        const Terms& terms = termsOf(contract, of);
        const double premium = premiumIn(life, monthOf(hired_), of) / 26;
        const PaidMore more = paysExtras ? paidMore(life, contract, terms, month) : PaidMore();
        for (Month each = monthOf(contract.hired); const Brought& brought : learnt) {
            if (brought.away != 0 || brought.leaveDays != 0)
                worked_.erase(each);
            ++each;
        }
        if (month == of && all.away == 0 && all.leaveDays == 0)
            worked_[month] = {all.hours + more.hours, all.usual};
        const double part = contract.byTheHour ? partWorked(of) : 1;
        const double salary =
            (contract.byTheHour ? part * paidFor(terms, terms.hours) : terms.pay) / 26;
        // Who works on no day of a month loses all that his absences leave of it.
        double change = all.moreForLeave;
        for (Month each = monthOf(contract.hired); const Brought& brought : learnt)
            change +=
                std::max(0.0, brought.leaveDays) * (termsOf(contract, each++).pay - terms.pay) / 26;
        // What he gives back after his departure has the price at which it was taken.
        const bool isGivenBack = month > of && all.leaveDays < 0 && replaced_.contains(of);
        const double replaced = contract.byTheHour   ? 0
                                : isGivenBack        ? replaced_[of]
                                : all.leaveDays == 0 ? salary + premium
                                                     : salary + premium + change / all.leaveDays;
        if (all.leaveDays > 0)
            replaced_[month] = replaced;
        const double salaryOfBefore =
            contract.byTheHour ? 0 : correctSales(learnt, month, replaced);
        // Days that are learnt late have the price of their own month, and those that are taken
        // ahead the tenth of the year so far.
        known_[month] = years_[leaveYearOf(of)];
        const LeaveYear::Kept kept{contract.byTheHour, carIn(life, of) != 0};
        double leave = takeLeave(leaveYearOf(of), known_[month], 0, 0, kept);
        double gained = 0; // beyond the salary that it replaces, which the next months' tenth has
        // By the hour he would have earned the hours of these days (L3141-24, II): all the leave of
        // a month is worth the better of the two.
        const auto byItsHours = [&](Month its, const Brought& learnt) {
            const auto worth = [&](double days, double hours) {
                return std::max(days * salary,
                                part * paidFor(terms, terms.hours) / terms.hours * hours);
            };
            const Brought& now = settled_[its];
            return (worth(now.leaveDays, now.leaveHours) -
                    worth(now.leaveDays - learnt.leaveDays, now.leaveHours - learnt.leaveHours)) /
                   learnt.leaveDays;
        };
        const auto take = [&](Month its, double days, double atWork) {
            const bool isOfThatYear = leaveYearOf(its) == leaveYearOf(of);
            LeaveYear soFar = known_[isOfThatYear ? its : month];
            soFar.pay += gained;
            const double due =
                takeLeave(leaveYearOf(of), soFar, days,
                          atWork + salary * usualHours(its) + salesOfADay(its - 12, its - 1), kept);
            leave += due;
            if (isOfThatYear)
                gained += due - (contract.byTheHour ? 0 : days * atWork);
        };
        double longerDays = 0; // by what their hours are more than the average
        if (std::ranges::any_of(learnt, [](const Brought& each) { return each.leaveDays < 0; })) {
            take(month, all.leaveDays, contract.byTheHour ? salary : replaced);
        } else {
            for (Month each = monthOf(contract.hired); const Brought& brought : learnt) {
                const Month its = std::min(each++, of);
                if (contract.byTheHour && brought.leaveDays > 0)
                    longerDays += brought.leaveDays * (byItsHours(each - 1, brought) / salary - 1);
                if (brought.leaveDays > 0)
                    take(its, brought.leaveDays,
                         contract.byTheHour
                             ? byItsHours(each - 1, brought)
                             : salary + premium + (termsOf(contract, its).pay - terms.pay) / 26 +
                                   brought.moreForLeave / brought.leaveDays);
            }
        }
        Due due{.salary = all.salary - cents(all.leaveDays * replaced),
                .leave = cents(leave),
                .hours = all.hours,
                .taken = all.leaveDays,
                .employed = all.employed,
                .ceiling = all.ceiling,
                .paidHours = all.paidHours,
                .overtime = all.overtime,
                .overtimePay = all.overtimePay,
                .equivalent = all.equivalent};
        if (contract.byTheHour) {
            const double ofADay = part * terms.hours / 26;
            payHours(due, terms, all.leaveDays * ofADay, all.leaveDays * salary);
            due.paidHours += longerDays * ofADay;
        }

        for (Month each = monthOf(contract.hired); const Brought& brought : learnt) {
            if ((each++ - 1) / 12 == (of - 1) / 12)
                continue;
            due.lateSalary += brought.salary;
            due.lateCeiling += brought.ceiling;
            due.ceiling -= brought.ceiling;
        }

        learn(true);
        due.earned = earned;
        due.earnedBefore = earnedBefore;
        // What is paid once for work and leave alike isn't paid again by leave (Cass. soc.).
        const double commission = paysExtras ? paid(life, Extra::Commission, month) : 0;
        const double bonus = commission + (paysExtras ? paid(life, Extra::Bonus, month) : 0);
        sales_[month] = {commission, due.salary - salaryOfBefore, month > of ? 0 : terms.pay,
                         month > of ? 0.0 : 1.0};
        paid_[month] = {due.salary, terms.pay * all.employed, contract.byTheHour ? 0 : more.pay};
        const double yearly = paysExtras ? paid(life, Extra::YearlyBonus, month) : 0;
        due.more = more.hours;
        due.paidHours += more.hours;
        due.overtime += more.overtime;
        due.overtimePay += more.pay;
        // A part-timer's raise his part of the month's ceiling, up to that of a full-timer (CSS,
        // R242-2).
        if (more.hours != 0 && terms.hours < legalHours)
            due.ceiling += std::min(settled_[month].ceiling * (legalHours / terms.hours - 1),
                                    more.hours / legalHours);
        due.extras = all.premium + all.car + bonus + yearly + more.pay;
        years_[leaveYearOf(of)].pay +=
            due.salary + due.leave + part * all.lostPay + bonus + more.pay;
        years_[leaveYearOf(of)].premiums += all.premium;
        years_[leaveYearOf(of)].cars += all.car;
        years_[leaveYearOf(of)].once += yearly;
        gross_ += due.gross();
        // After a last month in part, the pay of the month before tells too (L3141-24, II, 1°).
        const double before =
            settled_[of].employed < 1 ? premiumIn(life, monthOf(hired_), of - 1) / 26 : 0;
        atWork_ = salary + std::max(premium, before) + carIn(life, of) / 26 +
                  salesOfADay(of - 11, month) + salary * usualHours(of);
        return due;
    }

    // On the last payslip, and on later ones what they add to it.
    void end(Due& due, const Contract& contract, Month of, bool hasFund)
    {
        // What he was paid after his departure, and gives back, makes no leave year of its own.
        LeaveYear& last = years_[leaveYearOf(of)];
        for (LeaveYear& later : std::span(years_).subspan(leaveYearOf(of) + 1)) {
            last.pay += std::exchange(later.pay, 0);
            last.premiums += std::exchange(later.premiums, 0);
            last.cars += std::exchange(later.cars, 0);
            last.once += std::exchange(later.once, 0);
        }
        // A tenth of all that the contract paid (L1243-8), unless he broke it or was at fault, or
        // came for a season (L1243-10).
        const bool brokeIt = contract.left && contract.reason == Leaving::Resignation;
        if (contract.nature == Nature::FixedTerm && !brokeIt)
            due.endOfContract = cents(gross_ / 10) - endOfContract_;
        endOfContract_ += due.endOfContract;
        last.pay += due.endOfContract;
        if (hasFund)
            return;
        // He is paid the days that are left (L3141-28), and gives back what he had for days that he
        // never earned (L3141-29). Less than a month earns no whole number of them (L1242-16), but
        // four weeks are one (L3141-4).
        const Day after = *endOf(contract) + days(1);
        last.beyond =
            leaveYearOf(monthOf(hired_)) == leaveYearOf(of) ? beyondWholeMonths(hired_, after) : 0;
        const bool isShort =
            after < aMonthAfter(hired_) && years_[leaveYearOf(of)].allWeeks < 4 - 1e-6;
        double weeks = 0;
        for (const LeaveYear& year : years_)
            weeks += year.allWeeks;
        const bool brief = isShort && (leaveYearOf(monthOf(hired_)) == leaveYearOf(of) ||
                                       (after < hired_ + days(28) && weeks < 4 - 1e-6));
        const std::vector<LeaveYear> years = yearsOf(brief);
        // Whoever came for some hours has no other day of work to compare with.
        const double atWork = isShort && contract.byTheHour ? 0 : atWork_;
        double untaken = 0;
        for (LeaveYear year : years) {
            // The tenth of all that a fixed-term contract paid (L1242-16).
            if (contract.nature != Nature::Permanent)
                year.pay += year.once;
            // To the next hundredth, as the guide says of an incomplete month.
            const double days =
                brief ? std::ceil(100 * year.exactly() - 1e-3) / 100 : year.entitled();
            const double left = days + year.more - year.taken;
            due.left += left;
            untaken += left * (left < 0 ? year.paid / year.taken : year.day(days, atWork, {}));
        }
        due.untaken = cents(untaken) - untaken_;
        untaken_ += due.untaken;
        if (due.untaken == 0)
            due.left = 0;
    }

private:
    // A stay of some days earns no whole day, on whichever side of 1 June they are. Former leave
    // keeps its own price.
    std::vector<LeaveYear> yearsOf(bool brief) const
    {
        if (!brief)
            return {years_.begin(), years_.end()};
        LeaveYear all;
        for (const LeaveYear& year : std::span(years_).subspan(1)) {
            all.months += year.months;
            all.weeks += year.weeks;
            all.allWeeks += year.allWeeks;
            all.illness += year.illness;
            all.illWeeks += year.illWeeks;
            all.pay += year.pay;
            all.premiums += year.premiums;
            all.cars += year.cars;
            all.once += year.once;
            all.more += year.more;
            all.taken += year.taken;
            all.paid += year.paid;
        }
        return {years_.front(), all};
    }

    // Of the hours of his contract, in the months of the last year without leave or absence: what a
    // day would have brought whoever is paid by the hour (L3141-24). About all of them are all.
    double partWorked(Month month) const
    {
        double hours = 0, usual = 0;
        for (auto each = worked_.lower_bound(month - 12); each != worked_.end(); ++each) {
            hours += each->second.hours;
            usual += each->second.usual;
        }
        return usual == 0 || std::abs(hours / usual - 1) < 0.05 ? 1 : hours / usual;
    }

    // Hours beyond his contract that he works each month are some that he would have worked, and
    // one month of them is an exception (L3141-24, II, 2°): of the salary that he worked for, the
    // least of three months. A few days of work tell nothing.
    double usualHours(Month leave) const
    {
        const auto tells = [](const Paid& paid) { return paid.salary > paid.whole / 4; };
        double least = 0;
        int count = 0;
        for (auto each = paid_.lower_bound(leave - 3); each != paid_.end() && each->first < leave;
             ++each) {
            if (!tells(each->second))
                continue;
            const double part = each->second.more / each->second.salary;
            least = count++ == 0 ? part : std::min(least, part);
        }
        return count < 2 ? 0 : least;
    }

    // An absence or a leave that is learnt late left less salary in its own month. Returns what
    // they change in all.
    double correctSales(const std::vector<Brought>& learnt, Month month, double ofADay)
    {
        double all = 0;
        for (auto& [each, sales] : sales_) {
            const std::size_t rank = std::size_t(each - sales_.begin()->first);
            if (each >= month || rank >= learnt.size())
                continue;
            const double salary = learnt[rank].salary - learnt[rank].leaveDays * ofADay;
            sales.salary += salary;
            all += salary;
        }
        return all;
    }

    // What they were of the salary that he worked for, which a year tells best: nobody sells while
    // he is on leave (L3141-24).
    double salesOfADay(Month from, Month to) const
    {
        Sales all;
        for (auto each = sales_.lower_bound(from); each != sales_.end() && each->first <= to;
             ++each)
            all = sum(all, each->second);
        return all.sold > 0 && all.salary > 0 ? all.sold / all.salary * all.pay / all.months / 26
                                              : 0;
    }

    // From November to April, 3 days of the main leave give one more and 6 give two, if it has more
    // than 12. It has 24 at most, and the fifth week is taken last (L3141-17 to L3141-23).
    // Leave that is learnt late counts by its own days, as long as its year goes on.
    void splitLeave(Month month, std::size_t current, const std::vector<Brought>& learnt)
    {
        const auto ofYear = [](Month each) { return (each + 11) % 12 + 1; };
        double days = 0, earlier = 0; // in the winter, and before it
        for (Month each = month; const Brought& brought : std::views::reverse(learnt)) {
            const bool isOfWinter =
                leaveYearOf(each) == current && (ofYear(each) <= 4 || ofYear(each) >= 11);
            if (isOfWinter)
                days += brought.leaveDays;
            else if (ofYear(each) != 5 || leaveYearOf(each) != current)
                earlier += brought.leaveDays;
            --each;
        }
        if ((days == 0 && earlier == 0) || (ofYear(month) > 5 && ofYear(month) < 11) ||
            current == 0)
            return;
        LeaveYear& year = years_[current - 1];
        if (year.entitled() <= 12)
            return;
        double& before = winters_[current];
        double main = before - earlier - year.more - years_[current].taken -
                      std::max(0.0, year.entitled() - 24);
        for (std::size_t rank = 0; rank < current; ++rank)
            main += years_[rank].left();
        before += days;
        const double split = std::min({before, main, 24.0});
        year.more = split >= 6 ? 2 : split >= 3 ? 1 : 0;
    }

    // The days that former years left come first, then those of this year, ahead (L3141-12).
    double takeLeave(std::size_t current, const LeaveYear& soFar, double days, double atWork,
                     LeaveYear::Kept kept)
    {
        double pay = 0;
        // Days that he gives back are the last ones, at the price that they had.
        while (days < 0 && !taken_.empty()) {
            Taken& last = taken_.back();
            const double back = std::min(-days, last.days), its = last.pay * back / last.days;
            years_[last.year].taken -= back;
            years_[last.year].paid -= its;
            pay -= its;
            days += back;
            last.days -= back;
            last.pay -= its;
            if (last.days == 0)
                taken_.pop_back();
        }
        for (std::size_t rank = 0; rank <= current; ++rank) {
            LeaveYear& year = years_[rank];
            if (rank < current && year.entitled() == 0)
                continue;
            // What was taken ahead and not earned since comes off the next year.
            if (rank < current && year.left() < 0) {
                const double ahead = -year.left(), its = year.paid * ahead / year.taken;
                years_[rank + 1].taken += ahead;
                years_[rank + 1].paid += its;
                year.taken -= ahead;
                year.paid -= its;
            }
            const double taken = rank == current ? days : std::min(days, year.left());
            // The first part of a day that he earns says nothing of that year's tenth yet.
            const LeaveYear& priced = rank < current ? year : soFar;
            const double ofYear = rank < current ? year.entitled() : soFar.earned();
            const double paid = taken * priced.day(ofYear < 1 ? 0 : ofYear, atWork, kept);
            year.taken += taken;
            year.paid += paid;
            if (taken > 0)
                taken_.push_back({rank, taken, paid});
            pay += paid;
            days -= taken;
        }
        return pay;
    }

    Day hired_;
    std::array<LeaveYear, 4> years_{};
    std::array<double, 4> winters_{};  // days of leave taken in that of each leave year
    std::map<Month, LeaveYear> known_; // the year of each payslip, before it
    struct Taken {
        std::size_t year;
        double days, pay;
    };
    std::vector<Taken> taken_;
    double atWork_ = 0; // what a day brings, with the car
    struct Worked {
        double hours = 0, usual = 0;
    };
    std::map<Month, Worked> worked_;
    struct Sales {
        double sold = 0, salary = 0;
        double pay = 0, months = 0; // of his contract
    };
    // Of the contract:
    std::vector<Brought> settled_;
    std::map<Month, double> replaced_; // by a day of leave
    std::map<Month, Sales> sales_;
    struct Paid {
        double salary = 0, whole = 0; // whole: had he worked each day of his contract
        double more = 0;              // for hours beyond it
    };
    std::map<Month, Paid> paid_;
    double gross_ = 0, endOfContract_ = 0, untaken_ = 0;
};

// The general reduction of 43 hours that are the equivalent of 35 is that of 45, and of 39 that of
// 40 (CSS, D241-10).
void contribute(Due& due, test::LawfulYear& year, Month of, int employment,
                test::LawfulYear::Overtime& ofMonth, bool hasFund)
{
    const test::MonthOfPay pay = year.pay(due.gross(), {.part = due.employed,
                                                        .ceiling = due.ceiling,
                                                        .hours = due.paidHours + due.equivalent / 4,
                                                        .overtime = due.overtime,
                                                        .overtimePay = due.overtimePay,
                                                        .contract = employment,
                                                        .month = &ofMonth,
                                                        .hasFund = hasFund,
                                                        .lateGross = due.lateSalary,
                                                        .lateCeiling = due.lateCeiling,
                                                        .of = of});
    due.employee = pay.employee;
    due.reduction = pay.reduction;
    due.employer = pay.employer + pay.reduction;
}

// What is learnt after the last payslip of a contract ends with the money of who told it in time:
// the payslip gives that, less what the earlier ones gave. Nothing for a month that is no such one.
std::optional<Life> toldInTime(Life life, std::size_t rank, Month month)
{
    const Contract& contract = life.contracts[rank];
    const bool isBack =
        rank + 1 < life.contracts.size() && monthOf(life.contracts[rank + 1].hired) <= month;
    if (!endOf(contract) || isBack)
        return std::nullopt;
    const Month lastPayslip = std::max(monthOf(*endOf(contract)), contract.leavingTold);
    std::erase_if(life.absences, [=](const Absence& absence) { return absence.told > month; });
    bool isLate = false;
    for (Absence& absence : life.absences) {
        if (absence.told <= lastPayslip || absence.days.first < contract.hired)
            continue;
        isLate = true;
        absence.told = 0;
    }
    life.contracts.resize(rank + 1);
    return isLate ? std::optional(life) : std::nullopt;
}

void settle(Due& payslip, const std::vector<Due>& inTime, std::span<const Due> soFar)
{
    for (const auto part : {&Due::salary, &Due::leave, &Due::untaken, &Due::endOfContract}) {
        const auto all = [=](std::span<const Due> months) {
            return std::accumulate(months.begin(), months.end(), 0.0,
                                   [=](double sum, const Due& due) { return sum + due.*part; });
        };
        payslip.*part = all(inTime) - all(soFar);
    }
}

} // namespace

// The payslip says how many hours are paid more (R3243-1, 4°), to the hundredth.
double paidFor(const Terms& terms, double hours)
{
    return terms.pay * (hours + 0.25 * cents(hours * overtimeOf(terms) / terms.hours));
}

// By parts of the yearly pay with its benefits in kind, and never of its money what a person alone
// has to live on (R3252-2, R3252-5).
double seizable(double money, double inKind, Month month)
{
    const double pay = money + inKind;
    const double left = month < 4 ? 646.52 : 651.69;
    constexpr std::pair<double, double> parts[] = {
        {0, 1. / 20},    {4480, 1. / 10}, {8730, 1. / 5}, {13000, 1. / 4},
        {17230, 1. / 3}, {21470, 2. / 3}, {25810, 1.}};
    double sum = 0, before = 0;
    for (const auto& [from, part] : parts) {
        sum += (part - before) * std::max(0.0, pay - from / 12);
        before = part;
    }
    return std::min(sum, std::max(0.0, money - left));
}

std::vector<Due> due(const Life& life, Month last)
{
    std::vector<Due> months(last);
    std::vector<Employment> employments;
    std::map<int, test::LawfulYear> years;
    const auto yearOf = [&years](Month month) -> test::LawfulYear& {
        const int year = (month - 1) / 12;
        const test::LawfulYear::Rates rates{.staff = 10};
        const auto before = years.find(year - 1);
        return (before == years.end() ? years.try_emplace(year, rates)
                                      : years.try_emplace(year, rates, before->second))
            .first->second;
    };
    std::vector<test::LawfulYear::Overtime> overtime(last); // of each month
    for (std::size_t rank = 0; rank < life.contracts.size(); ++rank) {
        const Contract& contract = life.contracts[rank];
        const Contract* next = rank + 1 < life.contracts.size() ? &contract + 1 : nullptr;
        if (rank == 0 || !goesOn(life.contracts[rank - 1], contract))
            employments.emplace_back(contract.hired);
        if (rank == 0 && life.formerLeave)
            employments.back().keeps(
                *life.formerLeave,
                broughtBy(life, contract, monthOf(contract.hired), monthOf(contract.hired)));
        employments.back().beginContract();
        const bool isKept = next && goesOn(contract, *next);
        double training = 0;
        for (Month month = monthOf(contract.hired); month <= last; ++month) {
            const Life known = asKnownIn(life, month);
            const Contract& his = known.contracts[rank];
            // What comes after a departure belongs to the contract that has ended, and has the
            // contributions of its last year.
            const Month of = endOf(his) ? std::min(month, monthOf(*endOf(his))) : month;
            Due payslip = employments.back().payslip(known, his, month, of,
                                                     !next || month < monthOf(next->hired));
            if (endOf(his) && monthOf(*endOf(his)) <= month && !(next && goesOn(his, *next)))
                employments.back().end(payslip, his, of, life.hasFund);
            if (const std::optional<Life> inTime = toldInTime(life, rank, month))
                settle(payslip, due(*inTime, month), std::span(months).first(month));
            contribute(payslip, yearOf(of), of, int(employments.size()), overtime[month - 1],
                       life.hasFund);
            // And 1 % for the training of who has a fixed-term contract, given back once it goes
            // on without an end (L6331-6).
            if (isKept && month >= monthOf(next->hired)) {
                payslip.employer -= training;
                training = 0;
            } else if (his.nature == Nature::FixedTerm) {
                const double its = cents(payslip.gross() * (life.hasFund ? 1.115 : 1) / 100);
                payslip.employer += its;
                training += its;
            }
            months[month - 1] = sum(months[month - 1], payslip);
        }
    }
    return months;
}

} // namespace ravo::law
