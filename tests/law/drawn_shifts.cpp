#include "law/drawn_shifts.h"

#include "core/payroll/events/company_calendar.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/time_units.h"
#include "law/dice.h"

#include <algorithm>
#include <cmath>

namespace ravo::law {
namespace {

constexpr double fullTime = 151.67;

constexpr Shift from(double start, double end)
{
    return {int(start * 60), int(end * 60)};
}

constexpr Shift day7 = from(9, 16), day8 = from(8, 16), morning = from(9, 13),
                evening = from(18, 22.5), night7 = from(22, 5), night12 = from(19, 7),
                early7 = from(5, 12), late7 = from(13, 20), day12 = from(7, 19);

bool isHoliday(DayNumber day)
{
    const std::vector<DayNumber> holidays = joursFeries(DateDepuisJour(day).annee);
    return std::ranges::count(holidays, day) != 0;
}

const Post& postOn(const Shifts& shifts, DayNumber day)
{
    const Agreed* agreed = &shifts.agreed.front();
    for (const Agreed& each : shifts.agreed)
        agreed = each.from <= day ? &each : agreed;
    return posts[agreed->post];
}

class Drawing {
public:
    Drawing(std::uint64_t seed, Opening opening, Weeks weeks)
        : dice_(seed), opening_(opening), weeks_(weeks)
    {
        shifts_.seed = seed;
    }

    Shifts shifts()
    {
        const DayNumber first = opening_.firstDay(1);
        isNew_ = dice_.percent(30);
        shifts_.hired = isNew_ ? addDays(first, dice_.between(0, 40)) : JourDepuisDate(1, 3, 2021);
        shifts_.planned = dice_.percent(50);
        shifts_.inPairs = weeks_ == Weeks::InPairs;
        start_ = std::max(first, shifts_.hired);
        agree();
        for (int facts = dice_.between(1, 5); facts > 0; --facts) {
            const Fact fact = this->fact();
            if (isPossible(fact))
                shifts_.facts.push_back(fact);
        }
        std::ranges::sort(shifts_.facts, {}, [](const Fact& fact) { return fact.days.debut; });
        do
            shifts_.mistake = fact();
        while (!isMistake(shifts_.mistake));
        // The leave that is left to who is paid by the hour follows the hours that were known.
        if (!shifts_.byTheHour && shifts_.agreed.size() == 1 && dice_.percent(25))
            leave();
        if (dice_.percent(50))
            happensBesides();
        if (shifts_.agreed.size() == 1 && dice_.percent(40))
            isRaised();
        shifts_.amended =
            shifts_.agreed.size() > 1 && (weeks_ == Weeks::OfAnotherTeam || dice_.percent(50));
        return shifts_;
    }

private:
    // Of as many hours, for the same pay.
    void joinsAnotherTeam()
    {
        const auto drawFullTime = [this] {
            std::size_t post = drawPost();
            while (posts[post].hours != fullTime)
                post = drawPost();
            return post;
        };
        const std::size_t post = drawFullTime();
        std::size_t next = drawFullTime();
        while (next == post)
            next = drawFullTime();
        shifts_.agreed = {agreed(start_, post)};
        shifts_.agreed.push_back(
            {addDays(start_, dice_.between(3, 25)), next, shifts_.agreed.front().salary});
    }

    void agree()
    {
        if (weeks_ == Weeks::OfAnotherTeam)
            return joinsAnotherTeam();
        std::size_t post = drawPost();
        const std::size_t next = drawPost();
        const double hours = posts[post].hours;
        shifts_.forTheSeason = weeks_ == Weeks::OfTheSeason;
        shifts_.byTheHour = shifts_.forTheSeason || (hours <= fullTime && dice_.percent(20));
        shifts_.agreed = {agreed(start_, post)};
        if (shifts_.byTheHour)
            return;
        // Two plannings with as many hours would have one month of them.
        if (dice_.percent(25))
            shifts_.agreed.push_back(agreed(addDays(start_, dice_.between(3, 25)),
                                            posts[next].hours == hours ? post : next));
        else if (hours <= fullTime && dice_.percent(25))
            shifts_.bonuses[dice_.between(opening_.monthOf(start_), monthsWithFacts + 1)] =
                100 * dice_.between(1, 8);
    }

    // After all that happens to him.
    void leave()
    {
        DayNumber latest = std::max(shifts_.mistake.days.fin, shifts_.agreed.back().from);
        for (const Fact& fact : shifts_.facts)
            latest = std::max(latest, fact.days.fin);
        const DayNumber last = addDays(opening_.firstDay(monthsWithFacts + 1), -1);
        shifts_.left = addDays(latest, dice_.between(0, daysBetween(latest, last)));
        shifts_.bonuses.clear();
    }

    std::size_t drawPost()
    {
        if (weeks_ == Weeks::InPairs || weeks_ == Weeks::OfAnotherTeam)
            return dice_.between(0, int(posts.size()) - 1);
        return weeks_ == Weeks::TakeTurns ? dice_.between(teams, int(posts.size()) - 1)
                                          : dice_.between(0, teams - 1);
    }

    Agreed agreed(DayNumber day, std::size_t post)
    {
        const double price = dice_.between(130, 250) / 10.0;
        return {day, post,
                shifts_.byTheHour ? price : std::ceil(posts[post].hours * price / 10) * 10};
    }

    Fact fact()
    {
        const DayNumber last = addDays(opening_.firstDay(monthsWithFacts + 1), -1);
        const DayNumber day = addDays(start_, dice_.between(0, daysBetween(start_, last)));
        Fact fact{.days = {day, day}};
        if (dice_.percent(50)) {
            fact.shift = otherThan(plannedOn(shifts_, day));
            return fact;
        }
        fact.nature = dice_.oneOf({unpaid, unpaid, ill, onLeave});
        const int length = dice_.oneOf({1, 1, 2, 3, 5, 12});
        fact.days.fin = std::min(last, addDays(day, length - 1));
        if (length == 1 && fact.nature == unpaid && dice_.percent(40))
            fact.hours = dice_.between(1, 3);
        return fact;
    }

    // What came later is drawn last: a seed keeps its facts.
    void happensBesides()
    {
        const DayNumber end =
            shifts_.left != 0 ? shifts_.left : addDays(opening_.firstDay(monthsWithFacts + 1), -1);
        const DayNumber day = addDays(start_, dice_.between(0, daysBetween(start_, end)));
        const Shift planned = plannedOn(shifts_, day);
        const bool isPartTime = postOn(shifts_, day).hours < fullTime;
        Fact fact{.nature = dice_.oneOf({injured, overtime, overtime, training, paidRest}),
                  .days = {day, day}};
        if (fact.nature == injured)
            fact.days.fin = std::min(end, addDays(day, dice_.between(0, 12)));
        else if (fact.nature == overtime)
            fact.hours = dice_.between(1, 3);
        else
            fact.hours = dice_.percent(50) ? 2 : planned.hours();
        if (fact.nature == overtime && isPartTime)
            fact.nature = complementary;
        if (planned == off || !isPossible(fact) ||
            (shifts_.mistake.days.debut <= fact.days.fin && day <= shifts_.mistake.days.fin))
            return;
        shifts_.facts.push_back(fact);
        std::ranges::sort(shifts_.facts, {}, [](const Fact& each) { return each.days.debut; });
    }

    // On any day, or on the first one of a month.
    void isRaised()
    {
        const DayNumber last = addDays(opening_.firstDay(monthsWithFacts + 1), -1);
        const DayNumber end = shifts_.left != 0 ? shifts_.left : last;
        DayNumber from = addDays(start_, dice_.between(0, daysBetween(start_, end)));
        if (dice_.percent(50))
            from = opening_.firstDay(opening_.monthOf(from));
        if (from > start_)
            shifts_.raise = {from, 5 * dice_.between(1, 4)};
    }

    // He comes or leaves up to three hours earlier or later, or on a day off.
    Shift otherThan(Shift planned)
    {
        if (planned == off)
            return from(9, 14);
        (dice_.percent(50) ? planned.end : planned.start) += 60 * dice_.between(-3, 3);
        return {(planned.start + MinutesInADay) % MinutesInADay,
                (planned.end + MinutesInADay) % MinutesInADay};
    }

    bool isPossible(const Fact& fact) const
    {
        const auto [first, last] = fact.days;
        const bool isAway = fact.nature != clocked;
        return !(isAway && plannedOn(shifts_, first) == off) &&
               !(fact.nature == onLeave && isNew_) &&
               std::ranges::none_of(shifts_.facts,
                                    [=](const Fact& other) {
                                        return first <= other.days.fin && other.days.debut <= last;
                                    }) &&
               std::ranges::none_of(shifts_.agreed, [=](const Agreed& agreed) {
                   return first < agreed.from && agreed.from <= last;
               });
    }

    // On one day; leave would take the day off that follows too.
    bool isMistake(const Fact& fact) const
    {
        const auto [first, last] = fact.days;
        return first == last && !fact.hours && isPossible(fact) &&
               !(fact.nature == onLeave && plannedOn(shifts_, addDays(last, 1)) == off);
    }

    Dice dice_;
    const Opening opening_;
    const Weeks weeks_;
    Shifts shifts_;
    bool isNew_ = false;
    DayNumber start_ = 0;
};

} // namespace

const std::vector<Post> posts{
    {"office", fullTime, false, {day7, day7, day7, day7, day7}},
    {"workshop", 169, false, {day8, day8, day8, day8, day7}},
    {"shop", fullTime, false, {off, day7, day7, day7, day7, day7}},
    {"bakery", fullTime, true, {off, off, day7, day7, day7, day7, day7}},
    {"nights", fullTime, true, {night7, night7, night7, night7, night7}},
    {"weekend", 104, true, {off, off, off, off, off, day12, day12}},
    {"guard", 156, true, {off, night12, off, night12, off, off, night12}},
    {"mornings", 86.67, false, {morning, morning, morning, morning, morning}},
    {"evenings", 78, true, {off, off, off, evening, evening, evening, evening}},
    {"three days", 104, false, {day8, off, day8, off, day8}},
    {"two teams",
     fullTime,
     false,
     {early7, early7, early7, early7, early7},
     {{late7, late7, late7, late7, late7}}},
    {"day and night",
     fullTime,
     true,
     {day7, day7, day7, day7, day7},
     {{off, night7, night7, night7, night7, night7}}},
    {"every other weekend",
     121.33,
     true,
     {day7, day7, day7, day7},
     {{off, off, off, day7, day7, day7, day7}}},
    {"short weeks", 86.67, false, {day8, off, day8, off, day8}, {{off, day8, off, day8}}},
};

bool isOtherWeek(DayNumber day)
{
    constexpr int week = 7;
    const DayNumber monday = JourDepuisDate(29, 12, 2025);
    return daysBetween(monday, day) / week % 2 != 0;
}

Shift Post::on(DayNumber day) const
{
    const auto& its = otherWeek && isOtherWeek(day) ? *otherWeek : week;
    return its[(JourDeLaSemaine(day) - Lundi + 7) % 7];
}

double Shift::hours() const
{
    return (end - start + (end < start ? MinutesInADay : 0)) / 60.0;
}

DayNumber Opening::firstDay(int ofMonth) const
{
    const int each = month - 1 + ofMonth - 1;
    return JourDepuisDate(1, each % 12 + 1, year + each / 12);
}

int Opening::monthOf(DayNumber day) const
{
    const CalendarDate date = DateDepuisJour(day);
    return (date.annee - year) * 12 + date.mois - month + 1;
}

Shifts drawShifts(std::uint64_t seed, Opening opening, Weeks weeks)
{
    return Drawing(seed, opening, weeks).shifts();
}

Shift weekdayOf(const Shifts& shifts, DayNumber day)
{
    return postOn(shifts, day).on(day);
}

Shift plannedOn(const Shifts& shifts, DayNumber day)
{
    return !postOn(shifts, day).onHolidays && isHoliday(day) ? off : weekdayOf(shifts, day);
}

QString textOf(const Fact& fact)
{
    QString text = QString("%1 %2").arg(fact.nature, FormateDate(fact.days.debut));
    if (fact.days.fin != fact.days.debut)
        text += '-' + FormateDate(fact.days.fin);
    if (fact.shift != off)
        text += QString(" from %1 to %2").arg(fact.shift.start / 60.0).arg(fact.shift.end / 60.0);
    if (fact.hours)
        text += QString(" %1 h").arg(*fact.hours);
    return text;
}

QString textOf(const Shifts& shifts)
{
    QStringList facts;
    for (const auto& [from, post, salary] : shifts.agreed)
        facts << QString("%1 for %2 from %3")
                     .arg(posts[post].name)
                     .arg(salary)
                     .arg(FormateDate(from));
    if (shifts.raise)
        facts << QString("%1 percent more from %2")
                     .arg(shifts.raise->percent)
                     .arg(FormateDate(shifts.raise->from));
    for (const Fact& fact : shifts.facts)
        facts << textOf(fact);
    for (const auto& [month, bonus] : shifts.bonuses)
        facts << QString("bonus %1 in month %2").arg(bonus).arg(month);
    if (shifts.left != 0)
        facts << "left " + FormateDate(shifts.left);
    return QString("%1%2: %3")
        .arg(shifts.seed)
        .arg(QString(shifts.planned ? ", planned" : "") + (shifts.amended ? ", amended" : "") +
                 (shifts.forTheSeason ? ", for the season" : "") +
                 (shifts.inPairs ? ", in pairs" : ""),
             facts.join(", "));
}

} // namespace ravo::law
