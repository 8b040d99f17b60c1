#include "law/drawn_workers.h"

#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "law/dice.h"

#include <algorithm>
#include <cmath>
#include <set>

namespace ravo::law {

constexpr int hour = 60;

int monthOf(DayNumber day)
{
    const CalendarDate date = DateDepuisJour(day);
    return date.mois + 12 * (date.annee - 2026);
}

double hoursOf(const test::ClockedLine& shift)
{
    return double(shift.end - shift.start) / hour;
}

Worker drawWorker(std::uint64_t seed)
{
    Dice dice(seed);
    Worker his{.seed = seed,
               .kind = dice.oneOf({Kind::Season, Kind::Season, Kind::Replacement, Kind::Extra}),
               .price = dice.between(130, 200) / 10.0};
    const DayNumber end = JourDepuisDate(30, monthsOfWork - 1, 2026);
    DayNumber next = addDays(JourDepuisDate(1, 1, 2026), dice.between(0, 90));
    for (int count = dice.between(1, 3); count > 0 && next < end; --count) {
        if (dice.percent(30))
            next = addDays(DonneFinDeMois(next), 1);
        DayNumber last = std::min(end, addDays(next, dice.between(10, 110)));
        if (dice.percent(30))
            last = std::min(end, DonneFinDeMois(last));
        if (his.kind == Kind::Replacement) { // without a whole month
            const DayNumber nextMonth = addDays(DonneFinDeMois(next), 1);
            const DayNumber whole = next == DonneDebutDeMois(next) ? next : nextMonth;
            last = std::min(last, addDays(DonneFinDeMois(whole), -1));
        }
        if (next >= last)
            break;
        Stay stay{{next, last}};
        if (dice.percent(30))
            stay.firstTerm =
                addDays(next, dice.between(5, std::max(5, daysBetween(next, last) - 1)));
        if (stay.firstTerm >= last)
            stay.firstTerm = 0;
        his.stays.push_back(stay);
        // The next one begins in another month, or later.
        next = addDays(DonneFinDeMois(last), dice.between(1, 50));
    }
    std::set<int> weekdays;
    for (int count = dice.between(3, 5); int(weekdays.size()) < count;)
        weekdays.insert(dice.between(0, 6));
    const int start = dice.between(6, 11) * hour, length = dice.between(10, 18) * hour / 2;
    his.hours = std::min(169.0, std::round(weekdays.size() * length / 60.0 * 52 / 12 * 100) / 100);
    if (dice.percent(60)) {
        const Stay& stay = his.stays[dice.between(0, int(his.stays.size()) - 1)];
        const DayNumber first =
            addDays(stay.days.debut,
                    dice.between(3, std::max(3, daysBetween(stay.days.debut, stay.days.fin) - 3)));
        if (first <= stay.days.fin)
            his.stoppage = {first, std::min(stay.days.fin, addDays(first, dice.between(0, 13)))};
        his.isAccident = dice.percent(35);
    }
    for (const Stay& stay : his.stays) {
        for (const DayNumber day : joursDe(stay.days)) {
            const int weekday = (JourDeLaSemaine(day) - Lundi + 7) % 7;
            const bool comes = weekdays.contains(weekday) ? dice.percent(95) : dice.percent(5);
            const int more = dice.percent(20) ? dice.between(-2, 4) * hour / 2 : 0;
            const bool isFirst = day == stay.days.debut;
            if ((comes || isFirst) && !(his.stoppage.debut != 0 && contient(his.stoppage, day)))
                his.shifts.push_back({day, start, start + length + more});
        }
    }
    if (dice.percent(30)) {
        const test::ClockedLine& shift = his.shifts[dice.between(0, int(his.shifts.size()) - 1)];
        if (std::ranges::none_of(his.stays,
                                 [&](const Stay& each) { return each.days.debut == shift.day; }))
            his.forgotten = shift.day;
    }
    his.isStoppedLate = his.stoppage.debut != 0 && dice.percent(30);
    return his;
}

QString textOf(const Worker& his)
{
    const char* const kinds[] = {"season", "replacement", "extra"};
    QStringList facts{QString("%1 %2 at %3 for %4 h")
                          .arg(his.seed)
                          .arg(kinds[int(his.kind)])
                          .arg(his.price)
                          .arg(his.hours)};
    for (const Stay& stay : his.stays)
        facts << FormateDate(stay.days.debut) + '-' + FormateDate(stay.days.fin);
    if (his.stoppage.debut != 0)
        facts << QString("%1%2 %3-%4")
                     .arg(his.isAccident ? "injured" : "ill", his.isStoppedLate ? " (late)" : "",
                          FormateDate(his.stoppage.debut), FormateDate(his.stoppage.fin));
    if (his.forgotten != 0)
        facts << "forgotten " + FormateDate(his.forgotten);
    return facts.join(", ");
}

} // namespace ravo::law
