#include "law/drawn_facts.h"

#include "law/dice.h"

#include "core/runtime/calendar.h"

#include <algorithm>
#include <cmath>

namespace ravo::law {
namespace {

constexpr double fullTime = 151.67;
constexpr std::size_t ordinary[] = {0, 1, 2, 7, 9};

bool isDated(const Told& fact)
{
    return fact.what == What::Absence || fact.what == What::Clocked || fact.what == What::CallOut;
}

} // namespace

bool isAgreement(const Told& fact)
{
    return fact.what == What::Raise || fact.what == What::OtherHours ||
           fact.what == What::Amendment || fact.what == What::AmendmentEnds;
}

namespace {

QString textOf(const Told& fact)
{
    static constexpr const char* names[] = {
        "absence",     "clocked",   "call-out",         "bonus", "raise",
        "other hours", "amendment", "end of amendment", "leaves"};
    QString text = names[int(fact.what)];
    if (fact.nature)
        text = fact.nature;
    if (fact.what == What::OtherHours || fact.what == What::Amendment)
        text += QString(" %1").arg(posts[fact.post].name);
    text += ' ' + FormateDate(fact.days.debut);
    if (fact.days.fin != fact.days.debut)
        text += '-' + FormateDate(fact.days.fin);
    if (fact.shift != off)
        text += QString(" %1-%2").arg(fact.shift.start / 60.0).arg(fact.shift.end / 60.0);
    if (fact.hours)
        text += QString(" %1 h").arg(*fact.hours);
    if (fact.amount != 0)
        text += QString(" %1").arg(fact.amount);
    if (fact.isLate)
        text += fact.monthsLate > 1 ? " TWO MONTHS LATE" : " LATE";
    return text + (fact.isLate && fact.isCorrected ? " AFTER A MISTAKE" : "");
}

} // namespace

QString textOf(const Person& person)
{
    QStringList facts;
    for (const Told& fact : person.facts)
        facts << textOf(fact);
    return QString("%1 %2 for %3%4%5%6%7: %8")
        .arg(person.seed)
        .arg(posts[person.post].name)
        .arg(person.salary)
        .arg(person.forTheSeason ? ", season" : "", person.planned ? ", planned" : "",
             person.kept ? QString(", kept %1").arg(person.kept) : "",
             person.hired == 0
                 ? QString()
                 : ", hired " + FormateDate(person.hired) + (person.isHiredLate ? " LATE" : ""),
             facts.join(", "));
}

Shifts shiftsOf(const Person& person, Opening opening)
{
    Shifts shifts;
    shifts.agreed = {{opening.firstDay(1), person.post, person.salary}};
    for (const Told& fact : person.facts) {
        if (fact.what == What::OtherHours || fact.what == What::Amendment)
            shifts.agreed.push_back({fact.days.debut, fact.post, fact.amount});
        if (fact.what == What::AmendmentEnds)
            shifts.agreed.push_back({fact.days.debut, person.post, person.salary});
    }
    return shifts;
}

namespace {

class Drawing {
public:
    Drawing(int seed, Opening opening, bool isBusy)
        : dice_(seed), opening_(opening), isBusy_(isBusy)
    {
        person_.seed = seed;
        person_.post = isBusy ? dice_.between(0, int(teams) - 1) : dice_.oneOf(ordinary);
        person_.forTheSeason = posts[person_.post].hours <= fullTime && dice_.percent(20);
        person_.planned = !person_.forTheSeason && dice_.percent(40);
        const double price = dice_.between(130, dice_.percent(20) ? 330 : 220) / 10.0;
        person_.salary =
            person_.byTheHour() ? price : std::ceil(posts[person_.post].hours * price / 10) * 10;
        if (!person_.forTheSeason && dice_.percent(40))
            person_.kept = dice_.oneOf({430, 435});
        if (isBusy && !person_.forTheSeason && person_.kept == 0 && dice_.percent(20)) {
            person_.hired = addDays(opening_.firstDay(1), dice_.between(1, 20));
            person_.isHiredLate = dice_.percent(50);
        }
        for (int facts = isBusy ? dice_.oneOf({2, 3, 3, 4}) : dice_.oneOf({2, 2, 3}); facts > 0;
             --facts)
            add();
        std::ranges::stable_sort(person_.facts, {},
                                 [](const Told& fact) { return fact.days.debut; });
        bool isAnyLate = false;
        for (Told& fact : person_.facts)
            isAnyLate |= fact.isLate = dice_.percent(50);
        if (!isAnyLate)
            person_.facts[dice_.between(0, int(person_.facts.size()) - 1)].isLate = true;
        for (Told& fact : person_.facts) {
            fact.monthsLate = isBusy && dice_.percent(25) ? 2 : 1;
            fact.isCorrected = isBusy && dice_.percent(30);
        }
    }

    const Person& person() const { return person_; }

private:
    // Most facts are near to another.
    DayNumber day()
    {
        const DayNumber first = addDays(opening_.firstDay(1), 7),
                        last = addDays(opening_.firstDay(monthsOfFacts + 1), -1);
        if (!person_.facts.empty() && dice_.percent(60))
            return std::clamp(addDays(person_.facts.back().days.debut, dice_.between(-10, 10)),
                              first, last);
        return addDays(first, dice_.between(0, daysBetween(first, last)));
    }

    void add()
    {
        for (int tries = 0; tries < 50; ++tries) {
            const Told fact = draw();
            if (!isPossible(fact))
                continue;
            person_.facts.push_back(fact);
            if (fact.what == What::Amendment) {
                const DayNumber next = addDays(fact.days.fin, 1);
                person_.facts.push_back({.what = What::AmendmentEnds, .days = {next, next}});
            }
            return;
        }
    }

    Told draw()
    {
        const DayNumber first = day();
        const Shift planned = plannedOn(shiftsOf(person_, opening_), first);
        std::size_t post = person_.post;
        for (const Agreed& agreed : shiftsOf(person_, opening_).agreed)
            post = isBusy_ && agreed.from <= first ? agreed.post : post;
        const bool isPartTime = posts[post].hours < fullTime;
        Told fact{.days = {first, first}};
        const int chance = dice_.between(1, 100);
        if (chance <= 45) {
            fact.nature = dice_.oneOf({unpaid, unpaid, ill, ill, injured, onLeave, onLeave,
                                       overtime, overtime, paidRest});
            if (fact.nature == overtime) {
                fact.hours = dice_.between(1, 4);
                fact.nature = isPartTime ? complementary : overtime;
            } else if (fact.nature == paidRest) {
                fact.hours = planned.hours();
            } else {
                const int length = dice_.oneOf({1, 1, 2, 3, 5, 12});
                fact.days.fin = addDays(first, length - 1);
                if (length == 1 && fact.nature == unpaid && dice_.percent(30))
                    fact.hours = dice_.between(1, 3);
            }
        } else if (chance <= 65) {
            fact.what = What::Clocked;
            fact.shift = planned;
            constexpr int hour = 60;
            if (planned == off)
                fact.shift = {9 * hour, dice_.between(13, 16) * hour};
            else if (dice_.percent(25))
                fact.shift = {20 * hour, 3 * hour};
            else
                fact.shift.end += hour * dice_.oneOf({-2, 1, 2, 3});
        } else if (chance <= 70) {
            fact.what = What::CallOut;
            fact.shift = {21 * 60, 23 * 60 + 30};
        } else if (chance <= 78) {
            fact.what = What::Bonus;
            fact.amount = 50 * dice_.between(1, 8);
        } else if (chance <= 86) {
            fact.what = What::Raise;
            fact.amount = std::round(person_.salary * dice_.between(103, 112)) / 100;
            if (dice_.percent(50))
                fact.days.debut = fact.days.fin = opening_.firstDay(opening_.monthOf(first));
        } else if (chance <= 96) {
            fact.what = dice_.percent(50) ? What::OtherHours : What::Amendment;
            fact.post = isBusy_ ? dice_.between(0, int(teams) - 1) : dice_.oneOf(ordinary);
            fact.amount =
                std::ceil(person_.salary / posts[person_.post].hours * posts[fact.post].hours);
            if (dice_.percent(50))
                fact.days.debut = opening_.firstDay(opening_.monthOf(first));
            fact.days.fin = fact.what == What::Amendment ? addDays(first, dice_.between(10, 40))
                                                         : fact.days.debut;
        } else {
            fact.what = What::Leaves;
        }
        return fact;
    }

    bool isPossible(const Told& fact) const
    {
        const auto [first, last] = fact.days;
        const DayNumber end = addDays(opening_.firstDay(monthsOfFacts + 1), -1);
        if (first < opening_.firstDay(1) || last > end)
            return false;
        if (person_.hired != 0 && (first <= person_.hired || fact.nature == onLeave))
            return false;
        const Shift planned = plannedOn(shiftsOf(person_, opening_), first);
        if ((fact.what == What::Absence) && planned == off)
            return false;
        if (isAgreement(fact) &&
            (person_.byTheHour() || std::ranges::any_of(person_.facts, isAgreement) ||
             first == opening_.firstDay(1)))
            return false;
        if ((fact.what == What::OtherHours || fact.what == What::Amendment) &&
            posts[fact.post].hours == posts[person_.post].hours)
            return false;
        return std::ranges::none_of(person_.facts, [&](const Told& other) {
            const bool isSame = isDated(fact) && isDated(other) && first <= other.days.fin &&
                                other.days.debut <= last;
            const bool changesDuring = (isAgreement(fact) && isDated(other) &&
                                        other.days.debut < first && first <= other.days.fin) ||
                                       (isAgreement(other) && isDated(fact) &&
                                        first < other.days.debut && other.days.debut <= last);
            const bool isBonus = other.amount != 0 && fact.amount != 0 && other.what == fact.what;
            const bool isGone = (other.what == What::Leaves && last >= other.days.debut) ||
                                (fact.what == What::Leaves &&
                                 (other.days.fin >= first || other.what == What::Leaves));
            return isSame || changesDuring || isBonus || isGone;
        });
    }

    Dice dice_;
    const Opening opening_;
    const bool isBusy_;
    Person person_;
};

} // namespace

Person drawPerson(int seed, Opening opening)
{
    return Drawing(seed, opening, false).person();
}

Person drawBusyPerson(int seed, Opening opening)
{
    return Drawing(seed, opening, true).person();
}

} // namespace ravo::law
