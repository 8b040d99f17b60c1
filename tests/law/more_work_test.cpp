// Whoever works one more hour, or is paid for one more absence, is never paid less: weeks are drawn
// with call-outs, training, rest, absences, leave and public holidays, and paid with and without
// one of the first. He may have worked a part of a day on which he is absent. By hand:
//     RAVO_SEED=7 test_law       draws others
//     RAVO_LIVES=100 test_law    draws so many
#include "law/dice.h"
#include "law/told_shifts.h"

#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/time_units.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <set>

namespace ravo::law {
namespace {

// Each of its weeks but one has a public holiday.
constexpr Opening may{2026, 5};

struct Week {
    Shifts shifts;
    Fact more; // what happens besides
    bool late = false;
};

bool isClocked(const Fact& fact)
{
    return fact.nature == clocked;
}

bool holds(const Fact& fact, DayNumber day)
{
    return fact.days.debut <= day && day <= fact.days.fin;
}

// Of which nothing else is worked.
bool isAwayAllDay(const Shifts& shifts, DayNumber day)
{
    return std::ranges::any_of(shifts.facts, [=](const Fact& fact) {
        return (fact.nature == unpaid || fact.nature == ill) && !fact.hours && holds(fact, day);
    });
}

bool isPartOf(Shift shift, Shift planned)
{
    return planned != off && (shift.start == planned.start || shift.end == planned.end);
}

class DrawnWeek {
public:
    explicit DrawnWeek(std::uint64_t seed) : dice_(seed)
    {
        const std::size_t post = dice_.between(0, teams - 1);
        Shifts& shifts = week_.shifts;
        shifts.seed = seed;
        shifts.hired = JourDepuisDate(1, 3, 2021);
        shifts.planned = dice_.percent(30);
        shifts.agreed = {{may.firstDay(1), post, posts[post].hours * dice_.between(15, 25)}};
        monday_ = addDays(JourDepuisDate(4, 5, 2026), DaysInAWeek * dice_.between(0, 3));
        for (int facts = dice_.between(0, 3); facts > 0; --facts)
            shifts.facts.push_back(fact(false));
        week_.more = fact(true);
        week_.late = dice_.percent(25);
    }

    const Week& week() const { return week_; }

private:
    // Several may be of one day, as long as none contradicts another.
    Fact fact(bool isPaid)
    {
        for (;;) {
            const DayNumber day = addDays(monday_, dice_.between(0, DaysInAWeek - 1));
            const Shift planned = plannedOn(week_.shifts, day);
            Fact fact{.days = {day, day}};
            fact.nature = isPaid ? dice_.oneOf({clocked, clocked, overtime, training, paidRest})
                                 : dice_.oneOf({clocked, clocked, overtime, training, paidRest,
                                                unpaid, ill, onLeave, onLeave});
            const bool isLong =
                fact.nature == unpaid || fact.nature == ill || fact.nature == onLeave;
            if (isClocked(fact))
                fact.shift = isPaid && planned != off && isAwayAllDay(week_.shifts, day) &&
                                     std::ranges::none_of(week_.shifts.facts, isClocked)
                                 ? partOf(planned)
                                 : callOut(planned);
            else if (fact.nature == overtime)
                fact.hours = dice_.between(1, 2);
            else if (isLong && dice_.percent(50))
                fact.days.fin = addDays(day, dice_.between(1, 5));
            else if (planned != off && fact.nature != onLeave && fact.nature != ill)
                fact.hours = fact.nature != training && dice_.percent(50) ? 2 : planned.hours();
            if (isPossible(fact, planned))
                return fact;
        }
    }

    // He goes home, or comes, within the day.
    Shift partOf(Shift planned)
    {
        constexpr int hour = 60;
        const int worked = hour * dice_.between(1, int(planned.hours()) - 1);
        return dice_.percent(50)
                   ? Shift{planned.start, (planned.start + worked) % MinutesInADay}
                   : Shift{(planned.end - worked + MinutesInADay) % MinutesInADay, planned.end};
    }

    // Outside his planned hours.
    Shift callOut(Shift planned)
    {
        constexpr int hour = 60, quarter = 15;
        const int length = quarter * dice_.between(4, 20);
        const int start = planned == off
                              ? hour * dice_.between(8, 22)
                              : (planned.end + hour * dice_.between(2, 5)) % MinutesInADay;
        return {start, (start + length) % MinutesInADay};
    }

    bool isPossible(const Fact& fact, Shift planned) const
    {
        const bool isWork = isClocked(fact) || fact.nature == overtime;
        const bool isFullTime = posts[week_.shifts.agreed.front().post].hours > 150;
        return (isWork || planned != off) &&
               (fact.nature != overtime || (isFullTime && planned != off)) &&
               std::ranges::none_of(week_.shifts.facts, [&](const Fact& other) {
                   return other.days.debut <= fact.days.fin && fact.days.debut <= other.days.fin &&
                          isClocked(other) == isClocked(fact);
               });
    }

    Dice dice_;
    Week week_;
    DayNumber monday_ = 0;
};

// What it is due at least. A public holiday that he has off is paid, and its hours aren't due
// twice.
double leastPay(const Week& week)
{
    const auto& [from, post, salary] = week.shifts.agreed.front();
    constexpr double fullTime = 151.67, premium = 0.25;
    const double hours = posts[post].hours;
    const double hour = salary / (hours + premium * std::max(0.0, hours - fullTime));
    if (week.more.nature == overtime)
        return *week.more.hours * hour * (1 + premium);
    const DayNumber day = week.more.days.debut;
    // Rest after a call-out is no work: what he works besides has no premium then.
    const bool isRest = std::ranges::any_of(week.shifts.facts, [=](const Fact& fact) {
        return isClocked(fact) && (holds(fact, day) || holds(fact, addDays(day, -1)));
    });
    if (week.more.nature == paidRest && isRest)
        return -week.more.hours.value_or(plannedOn(week.shifts, day).hours()) * hour * premium;
    // An hour of absence has the price of the month's hours.
    constexpr double longMonth = 0.85;
    if (isClocked(week.more) && isPartOf(week.more.shift, plannedOn(week.shifts, day)))
        return isAwayAllDay(week.shifts, day) ? longMonth * week.more.shift.hours() * hour
                                              : -salary; // there he works less
    const bool isOff = plannedOn(week.shifts, day) == off &&
                       posts[post].week[daysBetween(DonneLundiDeLaSemaine(day), day)] != off;
    return isClocked(week.more) && !isOff ? week.more.shift.hours() * hour : 0;
}

struct Fall {
    Week week;
    QString text;
};

std::vector<Fall> falls(const std::vector<Week>& weeks)
{
    constexpr double ofRounding = 0.05;
    std::vector<ToldShifts> told;
    for (const Week& week : weeks) {
        told.push_back({week.shifts, WayToTell::InOneFile});
        Shifts more = week.shifts;
        more.facts.push_back(week.more);
        told.push_back({more, week.late ? WayToTell::LastOneLate : WayToTell::InOneFile});
    }
    const std::vector<PaidShifts> paid = pay(told, may);
    std::vector<Fall> found;
    for (std::size_t rank = 0; rank < weeks.size(); ++rank) {
        const PaidShifts &before = paid[2 * rank], &after = paid[2 * rank + 1];
        // A day off that he works is none of his leave any more.
        const double due = leastPay(weeks[rank]),
                     more = after.gross - after.leave - before.gross + before.leave;
        if (more >= due * 0.99 - ofRounding)
            continue;
        QStringList items;
        for (const auto& [item, amount] : after.items) {
            const auto had = before.items.find(item);
            if (const double was = had == before.items.end() ? 0 : had->second; was != amount)
                items << QString("item %1 from %2 to %3").arg(item).arg(was).arg(amount);
        }
        found.push_back({weeks[rank], QString("%1 for %2, %3\n%4")
                                          .arg(more)
                                          .arg(due)
                                          .arg(items.join(", "), after.remarks.join('\n'))});
    }
    return found;
}

std::vector<Fall> shortest(std::vector<Fall> found)
{
    for (bool shorter = !found.empty(); std::exchange(shorter, false);) {
        std::vector<Week> candidates;
        for (const Fall& fall : found) {
            const Shifts& shifts = fall.week.shifts;
            for (std::size_t fact = 0; fact < shifts.facts.size(); ++fact) {
                candidates.push_back(fall.week);
                auto& facts = candidates.back().shifts.facts;
                facts.erase(facts.begin() + fact);
            }
            if (fall.week.late) {
                candidates.push_back(fall.week);
                candidates.back().late = false;
            }
        }
        std::set<std::uint64_t> done;
        for (const Fall& still : falls(candidates)) {
            const std::uint64_t seed = still.week.shifts.seed;
            if (done.insert(seed).second)
                *std::ranges::find(found, seed,
                                   [](const Fall& each) { return each.week.shifts.seed; }) = still;
        }
        shorter = !done.empty();
    }
    return found;
}

TEST(DrawnWeeks, PayOneMoreHourOrPaidAbsence)
{
    constexpr int usual = 150;
    const int count = qEnvironmentVariableIntValue("RAVO_LIVES");
    const int seed = qEnvironmentVariableIntValue("RAVO_SEED") * 10000;
    std::vector<Week> weeks;
    for (int rank = 0; rank < (count != 0 ? count : usual); ++rank)
        weeks.push_back(DrawnWeek(seed + rank).week());
    for (const auto& [week, text] : shortest(falls(weeks)))
        ADD_FAILURE() << textOf(week.shifts).toStdString()
                      << "\nmore: " << textOf(week.more).toStdString()
                      << (week.late ? ", late" : "") << "\n"
                      << text.toStdString();
}

} // namespace
} // namespace ravo::law
