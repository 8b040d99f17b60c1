#include "law/rotas.h"

#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/company_calendar.h"
#include "core/runtime/calendar.h"
#include "core/runtime/dates.h"
#include "core/runtime/time_units.h"
#include "law/dice.h"

#include <algorithm>
#include <cmath>

namespace ravo::law {
namespace {

constexpr int hour = 60, withPause = 6 * hour;
constexpr double legalMonth = 151.67, legalWeek = 35, weeksOfAMonth = 52 / 12.0;

bool isHoliday(DayNumber day)
{
    const std::vector<DayNumber> holidays = joursFeries(DateDepuisJour(day).annee);
    return std::ranges::count(holidays, day) != 0;
}

double hoursOf(const Rota& rota, const ShiftWeek& week)
{
    double hours = 0;
    for (const Shift shift : week)
        hours += rota.worked(shift);
    return hours;
}

// As many shifts of a kind as make these hours.
ShiftWeek drawWeek(Dice& dice, double hours, double length, int pause)
{
    const int starts[] = {5, 7, 9, 13, 21};
    const int start = (length > 10 ? dice.oneOf({7, 19}) : dice.oneOf(starts)) * hour;
    const int count = int(std::ceil(hours / length - 0.01));
    const int first = dice.between(0, DaysInAWeek - 1);
    const bool isSplit = dice.percent(30) && count < 6;
    ShiftWeek week{};
    for (int rank = 0; rank < count; ++rank) {
        const double its = std::min(length, hours - rank * length);
        const int day = (first + rank + (isSplit && rank >= count / 2)) % DaysInAWeek;
        const int lasts = int(std::lround(its * hour));
        week[day] = {start, (start + lasts + (lasts >= withPause ? pause : 0)) % MinutesInADay};
    }
    return week;
}

Rota drawRota(std::uint64_t seed)
{
    Dice dice(seed);
    Rota rota;
    rota.onHolidays = dice.percent(60);
    const struct {
        double hours;
        std::vector<double> weeks;
        int together;
    } kinds[] = {{legalMonth, {35}, 1},
                 {legalMonth, {35, 35}, 1},
                 {legalMonth, {35, 35, 35}, 1},
                 {legalMonth, {39}, 1},
                 {legalMonth, {42, 28}, 2},
                 {legalMonth, {42, 28}, 1},
                 {legalMonth, {48, 22}, 2},
                 {legalMonth, {42}, 1},
                 {legalMonth, {39, 35, 31}, 3},
                 {legalMonth, {42, 42, 28, 28}, 4},
                 {169, {39}, 1},
                 {169, {39, 39}, 1},
                 {121.33, {28}, 1},
                 {121.33, {28, 28}, 1},
                 {121.33, {32, 24}, 2},
                 {104, {24}, 1},
                 {legalMonth, {48, 35}, 1},
                 {86.67, {20}, 1},
                 {legalMonth, {35, 35, 35, 35, 35}, 1},
                 {legalMonth, {42, 28, 42, 28, 35}, 5},
                 {legalMonth, {39, 31, 42, 28, 35, 35, 35, 35, 42, 28}, 10},
                 {104, {24, 24, 24, 24, 24, 24}, 1},
                 {121.33, {34, 22, 32, 24, 28, 28}, 6}};
    const auto& kind = kinds[dice.between(0, std::size(kinds) - 1)];
    rota.hours = kind.hours;
    rota.together = kind.together;
    const double lengths[] = {7, 7, 7.5, 8, 8, 10, 12};
    const double length = dice.oneOf(lengths);
    const int pauses[] = {0, 0, 0, hour / 2, hour, 4 * hour};
    rota.pause = dice.oneOf(pauses);
    for (const double hours : kind.weeks)
        rota.weeks.push_back(
            drawWeek(dice, hours, hours > 42 ? std::max(length, 8.0) : length, rota.pause));
    return rota;
}

bool hasNight(Shift shift)
{
    return shift.start < 6 * hour || shift.end > 21 * hour || shift.end < shift.start;
}

// Between two shifts (article L3131-1).
bool leavesRest(Shift shift, Shift next)
{
    constexpr int rest = 10 * hour;
    return shift == off || next == off ||
           (next.start + MinutesInADay - (shift.start + int(shift.hours() * hour)) >= rest &&
            shift.hours() <= 13);
}

bool leavesRest(const Rota& rota)
{
    const int length = DaysInAWeek * int(rota.weeks.size());
    for (int rank = 0; rank < length; ++rank) {
        const auto shiftOf = [&](int day) {
            return rota.weeks[day % length / DaysInAWeek][day % DaysInAWeek];
        };
        if (!leavesRest(shiftOf(rank), shiftOf(rank + 1)))
            return false;
    }
    return true;
}

class Drawing {
public:
    Drawing(std::uint64_t seed, const std::vector<Rota>& rotas, Periode months, Lives lives)
        : dice_(seed), months_(months), lives_(lives)
    {
        life_.seed = seed;
        life_.rota = dice_.between(0, int(rotas.size()) - 1);
        if (lives == Lives::TwoTeams)
            joinAnother(rotas);
        rota_ = rotaOf(life_, rotas);
    }

    RotaLife life()
    {
        life_.hired = months_.debut;
        if (dice_.percent(30))
            life_.hired = addDays(months_.debut, dice_.between(0, 40));
        if (dice_.percent(20))
            life_.left = addDays(months_.fin, -dice_.between(0, 30));
        life_.salary = std::ceil(rota_.hours * dice_.between(130, 250) / 100) * 10;
        life_.clocked = dice_.percent(50);
        life_.byTheHour = life_.clocked && rota_.hours <= legalMonth && dice_.percent(30);
        life_.isNoted = life_.clocked || !hasItsHoursEachWeek() || dice_.percent(60);
        if (lives_ == Lives::AsPlanned)
            return life_;
        for (int facts = dice_.between(1, 4); facts > 0; --facts) {
            const Fact fact = this->fact();
            if (isPossible(fact))
                life_.facts.push_back(fact);
        }
        std::ranges::sort(life_.facts, {}, [](const Fact& fact) { return fact.days.debut; });
        return life_;
    }

private:
    void joinAnother(const std::vector<Rota>& rotas)
    {
        const Rota& his = rotas[life_.rota];
        std::vector<std::size_t> others;
        for (std::size_t rank = 0; rank < rotas.size(); ++rank) {
            if (rank != life_.rota && rotas[rank].hours == his.hours &&
                rotas[rank].pause == his.pause && rotas[rank].together == his.together)
                others.push_back(rank);
        }
        if (others.empty())
            return;
        DayNumber day = addDays(months_.debut, dice_.between(45, 75));
        if (dice_.percent(60))
            day = DonneLundiDeLaSemaine(day);
        life_.next = {others[dice_.between(0, int(others.size()) - 1)], day};
        const Rota both = rotaOf(life_, rotas);
        if (!leavesRest(both.on(addDays(day, -1)), both.on(day)))
            life_.next = {};
    }

    Fact fact()
    {
        const DayNumber last = life_.left != 0 ? life_.left : months_.fin;
        const DayNumber day =
            addDays(life_.hired, dice_.between(0, daysBetween(life_.hired, last)));
        Fact fact{.days = {day, day}};
        if (life_.isNoted && (lives_ == Lives::OtherHours || dice_.percent(30))) {
            fact.shift = longerThan(rota_.plannedOn(day));
            return fact;
        }
        fact.nature = lives_ == Lives::Leave ? onLeave : dice_.oneOf({unpaid, ill});
        const int length = dice_.oneOf({1, 1, 1, 2, 3, 5});
        fact.days.fin = std::min(last, addDays(day, length - 1));
        if (length == 1 && fact.nature == unpaid && dice_.percent(40) &&
            rota_.on(day).hours() > 7.5)
            fact.hours = 1;
        return fact;
    }

    Shift longerThan(Shift planned)
    {
        if (planned == off)
            return {9 * hour, 14 * hour};
        const int more = hour * dice_.between(1, 3);
        return {planned.start, (planned.end + more) % MinutesInADay};
    }

    bool isPossible(const Fact& fact) const
    {
        const auto [first, last] = fact.days;
        const bool isWork = fact.nature == clocked;
        // Its premium is that of the leave.
        const bool hasHoliday = fact.nature == onLeave &&
                                std::ranges::any_of(joursDe({first, addDays(last, 1)}), isHoliday);
        // Of a public holiday, nobody knows which of his hours he has off.
        const bool isCalledIn = isWork && rota_.plannedOn(first) != rota_.on(first);
        return (isWork || rota_.plannedOn(first) != off) && !hasHoliday &&
               !(isCalledIn && (hasNight(rota_.on(first)) ||
                                hoursOfWeek(first) > rota_.hours / weeksOfAMonth + 1)) &&
               std::ranges::none_of(life_.facts, [=](const Fact& other) {
                   return first <= other.days.fin && other.days.debut <= last;
               });
    }

    bool hasItsHoursEachWeek() const
    {
        return !rota_.next && std::ranges::all_of(rota_.weeks, [&](const ShiftWeek& week) {
            return std::abs(hoursOf(rota_, week) - rota_.hours / weeksOfAMonth) < 0.1;
        });
    }

    double hoursOfWeek(DayNumber day) const
    {
        double hours = 0;
        for (const DayNumber each :
             joursDe({DonneLundiDeLaSemaine(day), DonneDimancheDeLaSemaine(day)}))
            hours += rota_.worked(rota_.on(each));
        return hours;
    }

    Dice dice_;
    const Periode months_;
    const Lives lives_;
    RotaLife life_;
    Rota rota_;
};

} // namespace

Rota rotaOf(const RotaLife& life, const std::vector<Rota>& rotas)
{
    Rota rota = rotas[life.rota];
    if (life.next.from != 0) {
        rota.next = std::make_shared<const Rota>(rotas[life.next.rota]);
        rota.joined = life.next.from;
    }
    return rota;
}

Shift earlier(Shift shift, double hours)
{
    return {shift.start, (shift.end - int(hours * hour) + MinutesInADay) % MinutesInADay};
}

Shift Rota::pauseOf(Shift shift) const
{
    constexpr int after = 4 * hour;
    return pause == 0 || shift.hours() * hour <= std::max(withPause, after + pause)
               ? off
               : Shift{shift.start + after, shift.start + after + pause};
}

double Rota::worked(Shift shift) const
{
    return shift.hours() - pauseOf(shift).hours();
}

Shift Rota::on(DayNumber day) const
{
    if (next && day >= joined)
        return next->on(day);
    const int since = daysBetween(JourDepuisDate(29, 12, 2025), day);
    return weeks[since / DaysInAWeek % weeks.size()][since % DaysInAWeek];
}

Shift Rota::plannedOn(DayNumber day) const
{
    if (next && day >= joined)
        return next->plannedOn(day);
    return !onHolidays && isHoliday(day) ? off : on(day);
}

std::vector<Rota> drawRotas(std::uint64_t seed)
{
    constexpr int rotas = 40, attempts = 100;
    std::vector<Rota> all;
    for (int rank = 0; int(all.size()) < rotas; ++rank) {
        if (Rota rota = drawRota(seed * rotas * attempts + rank); leavesRest(rota))
            all.push_back(std::move(rota));
    }
    return all;
}

RotaLife drawRotaLife(std::uint64_t seed, const std::vector<Rota>& rotas, Periode months,
                      Lives lives)
{
    return Drawing(seed, rotas, months, lives).life();
}

namespace {

struct WorkedDay {
    Shift shift = off;
    double worked = 0;
    double missed = 0;      // of his salary
    bool isStopped = false; // a public holiday that he has off
    double stopped = 0;
};

class Law {
public:
    Law(const RotaLife& life, const Rota& rota, Periode months)
        : life_(life), rota_(rota), here_{std::max(months.debut, life.hired),
                                          life.left != 0 ? life.left : months.fin},
          price_(life.byTheHour
                     ? hourlyRate(life, rota)
                     : life.salary /
                           (rota.hours + premium / 100 * std::max(0.0, rota.hours - legalMonth)))
    {
    }

    RotaPay pay()
    {
        for (const DayNumber day : joursDe(here_)) {
            if (life_.byTheHour) // his leave is paid besides
                pay_.salary += price_ * (rota_.worked(on(day).shift) + keptOn(day));
        }
        for (DayNumber month = DonneDebutDeMois(here_.debut); month <= here_.fin;
             month = addDays(DonneFinDeMois(month), 1)) {
            if (!life_.byTheHour)
                payMonth(month);
        }
        for (DayNumber day = DonneLundiDeLaSemaine(here_.debut); day <= here_.fin;) {
            const Periode weeks = countedWith(day);
            if (weeks.fin <= here_.fin || life_.left != 0)
                payWeeks(weeks);
            day = addDays(weeks.fin, 1);
        }
        for (const DayNumber day : joursDe(here_))
            payPremiums(day);
        return pay_;
    }

private:
    WorkedDay on(DayNumber day) const
    {
        const Shift planned = rota_.plannedOn(day);
        WorkedDay its{planned, rota_.worked(planned)};
        its.isStopped = planned == off && rota_.on(day) != off;
        its.stopped = its.isStopped ? plannedHours(day) : 0;
        const auto fact = std::ranges::find_if(
            life_.facts, [=](const Fact& each) { return contient(each.days, day); });
        if (fact == life_.facts.end())
            return its;
        if (fact->nature == clocked)
            return {fact->shift, rota_.worked(fact->shift), 0, false,
                    std::max(0.0, its.stopped - rota_.worked(fact->shift))};
        if (fact->nature == onLeave)
            return {off, its.worked, 0, its.isStopped, its.stopped};
        its.missed = fact->hours.value_or(plannedHours(day));
        its.worked = std::max(0.0, its.worked - its.missed);
        its.isStopped = false;
        its.stopped = 0;
        its.shift = its.worked == 0 ? off : earlier(planned, *fact->hours);
        return its;
    }

    // Planned overtime is paid apart: his salary pays the other hours, and what he misses of a week
    // is overtime first.
    void payMonth(DayNumber month)
    {
        const Periode all{month, DonneFinDeMois(month)};
        double whole = 0, his = 0, missed = 0;
        for (const DayNumber day : joursDe(all)) {
            whole += plannedHours(day) - paidOn(day) * overtimeOf(weeksOf(day), false).part;
            if (!contient(here_, day))
                continue;
            const Periode weeks = countedWith(day);
            const PlannedOvertime extra = overtimeOf(weeks, true);
            his += plannedHours(day) - paidOn(day) * extra.part;
            double before = 0;
            for (const DayNumber earlier : joursDe({weeks.debut, addDays(day, -1)}))
                before += contient(here_, earlier) ? on(earlier).missed : 0;
            missed += std::max(0.0, before + on(day).missed - extra.hours) -
                      std::max(0.0, before - extra.hours);
        }
        const bool isWhole = contient(here_, all.debut) && contient(here_, all.fin);
        pay_.salary += life_.salary * ((isWhole ? whole : his) - missed) / whole;
    }

    // The last week may go on after these months.
    bool isEmployed(DayNumber day) const
    {
        return day >= life_.hired && (life_.left == 0 || day <= life_.left);
    }

    struct PlannedOvertime {
        double hours = 0;
        double part = 0; // of each hour that he was to work
    };

    PlannedOvertime overtimeOf(Periode weeks, bool ofHisStay) const
    {
        if (daysBetween(weeks.debut, weeks.fin) + 1 < rota_.together * DaysInAWeek)
            return {}; // his salary pays what each of them has, as payWeeks() does
        double planned = 0;
        for (const DayNumber day : joursDe(weeks))
            planned += ofHisStay && !isEmployed(day) ? 0 : paidOn(day);
        const double count = (daysBetween(weeks.debut, weeks.fin) + 1) / DaysInAWeek;
        const double hours =
            std::max(0.0, planned - count * std::max(legalWeek, rota_.hours / weeksOfAMonth));
        return hours == 0 || rota_.hours < legalMonth ? PlannedOvertime()
                                                      : PlannedOvertime{hours, hours / planned};
    }

    Periode weeksOf(DayNumber day) const
    {
        const DayNumber monday = JourDepuisDate(29, 12, 2025);
        const int length = DaysInAWeek * rota_.together;
        const DayNumber first = addDays(monday, daysBetween(monday, day) / length * length);
        return {first, addDays(first, length - 1)};
    }

    // Who comes or leaves within a period of several weeks has each of his by itself (article
    // D3121-28).
    Periode countedWith(DayNumber day) const
    {
        const Periode period = weeksOf(day);
        if (period.debut >= life_.hired && (life_.left == 0 || life_.left >= period.fin))
            return period;
        return {DonneLundiDeLaSemaine(day), DonneDimancheDeLaSemaine(day)};
    }

    void payWeeks(Periode weeks)
    {
        const double count = (daysBetween(weeks.debut, weeks.fin) + 1) / DaysInAWeek;
        const double contract = count * rota_.hours / weeksOfAMonth;
        const double legal = count * legalWeek;
        double worked = 0, missed = 0, planned = 0, stopped = 0, out = 0;
        bool hasWork = false; // the price of a leave has its overtime
        for (const DayNumber day : joursDe(weeks)) {
            planned += plannedHours(day);
            if (!contient(here_, day)) {
                out += plannedHours(day);
                continue;
            }
            const WorkedDay its = on(day);
            worked += its.worked;
            hasWork |= its.shift != off;
            missed += its.missed;
            stopped += its.stopped;
        }
        const bool isPartTime = rota_.hours < legalMonth;
        const bool isPart = count < rota_.together;
        // Of a period that he has in part, a full time has at least the legal hours of each week.
        const double whole = isPart && isPartTime ? planned : std::max(contract, planned);
        // Two teams may have more hours together than either.
        const bool isMixed =
            rota_.next && contient({addDays(weeks.debut, 1), weeks.fin}, rota_.joined);
        double from = std::max(contract, legal);
        if (isPartTime)
            from = isMixed ? contract : isPart ? planned : std::max(contract, planned);
        else if (isPart)
            from = std::max(contract, planned - out - stopped);
        const double paid =
            (out > 0 && isPartOfAMonth(weeks) ? planned : whole) - out - missed - stopped;
        if (!life_.byTheHour)
            pay_.ordinary += price_ * std::max(0.0, std::min(worked, from) - paid);
        double beyond = hasWork ? std::max(0.0, worked - from) : 0;
        if (std::ranges::any_of(joursDe(weeks), isFirstOfMay))
            pay_.mayBe += price_ * beyond / 2;
        if (life_.byTheHour)
            pay_.overtime -= price_ * beyond;
        else if (!isPartTime && !isPart && !isMixed)
            beyond += overtimeOfHolidays(weeks, worked, from);
        const double extra =
            isPartTime ? std::min(beyond, std::max(0.0, legal - from)) : 0; // no overtime yet
        const double tenth = std::min(extra, contract / 10);
        const double first = std::clamp(count * 43 - from, extra, beyond) - extra;
        pay_.overtime += price_ * (1.10 * tenth + 1.25 * (extra - tenth + first) +
                                   1.5 * (beyond - extra - first));
    }

    // It is paid by what was planned for it, and a whole one by the contract.
    bool isPartOfAMonth(Periode weeks) const
    {
        return contient(weeks, here_.debut) ? here_.debut != DonneDebutDeMois(here_.debut)
                                            : here_.fin != DonneFinDeMois(here_.fin);
    }

    void payPremiums(DayNumber day)
    {
        const WorkedDay its = on(day);
        payPremiums(day, its.shift, true);
        if (const double kept = keptOn(day); kept > 0) {
            const Shift shift = rota_.on(day);
            const bool isWhole = kept == plannedHours(day);
            payPremiums(day,
                        isWhole
                            ? shift
                            : Shift{shift.start, (shift.start + int(kept * hour)) % MinutesInADay},
                        false);
        }
    }

    double plannedHours(DayNumber day) const { return rota_.worked(rota_.on(day)); }

    // A public holiday that he has off costs him nothing (article L3133-3).
    bool keepsHoliday(DayNumber day) const
    {
        constexpr int months = 3;
        return isFirstOfMay(day) || AjouteMois(life_.hired, months) <= day;
    }
    double keptOn(DayNumber day) const { return keepsHoliday(day) ? on(day).stopped : 0; }
    double paidOn(DayNumber day) const
    {
        const Periode weeks = weeksOf(day); // two teams may have more hours together than either
        const bool isMixed =
            rota_.next && contient({addDays(weeks.debut, 1), weeks.fin}, rota_.joined);
        return keepsHoliday(day) && !isMixed ? plannedHours(day)
                                             : rota_.worked(rota_.plannedOn(day));
    }

    // Nor does it take the overtime that his week was to have with it.
    double overtimeOfHolidays(Periode weeks, double worked, double from) const
    {
        double planned = 0, kept = 0;
        for (const DayNumber day : joursDe(weeks)) {
            if (!contient(here_, day))
                continue;
            planned += rota_.worked(rota_.plannedOn(day));
            kept += keptOn(day);
        }
        const double asPlanned = std::min(worked, planned);
        return std::max(0.0, asPlanned + kept - from) - std::max(0.0, asPlanned - from);
    }

    void payPremiums(DayNumber day, Shift shift, bool isWorked)
    {
        if (shift == off)
            return;
        const int end = shift.end + (shift.end < shift.start ? MinutesInADay : 0);
        constexpr int step = 15;
        constexpr double part = double(step) / hour * premium / 100;
        const auto [from, to] = rota_.pauseOf(shift);
        for (int minute = shift.start; minute < end; minute += step) {
            if (minute >= from && minute < to)
                continue;
            const DayNumber date = addDays(day, minute / MinutesInADay);
            const int time = minute % MinutesInADay;
            if (isHoliday(date) && isWorked)
                pay_.holidays += price_ * part * (isFirstOfMay(date) ? 4 : 1);
            else if (JourDeLaSemaine(date) == Dimanche)
                pay_.sundays += price_ * part;
            if (time >= 21 * hour || time < 6 * hour)
                pay_.nights += price_ * part;
        }
    }

    static bool isFirstOfMay(DayNumber day)
    {
        const CalendarDate date = DateDepuisJour(day);
        return date.jour == 1 && date.mois == 5;
    }

    const RotaLife& life_;
    const Rota& rota_;
    const Periode here_;
    const double price_;
    RotaPay pay_;
};

QString textOf(Shift shift)
{
    return QString("%1-%2").arg(shift.start / 60.0).arg(shift.end / 60.0);
}

} // namespace

double hourlyRate(const RotaLife& life, const Rota& rota)
{
    return std::round(life.salary / rota.hours * 100) / 100;
}

RotaPay dueFor(const RotaLife& life, const Rota& rota, Periode months)
{
    return Law(life, rota, months).pay();
}

QString textOf(const Rota& rota)
{
    QStringList weeks;
    for (const ShiftWeek& week : rota.weeks) {
        QStringList days;
        for (const Shift shift : week)
            days << (shift == off ? "off" : textOf(shift));
        weeks << QString("[%1 h: %2]").arg(hoursOf(rota, week)).arg(days.join(' '));
    }
    return QString("%1 a month, %2%3 %4")
        .arg(rota.hours)
        .arg((rota.onHolidays ? "holidays too, " : "") +
             (rota.pause == 0 ? QString() : QString("pause of %1 min, ").arg(rota.pause)))
        .arg(rota.together == 1 ? "" : QString("by %1 weeks,").arg(rota.together))
        .arg(weeks.join(' '));
}

QString textOf(const RotaLife& life, const Rota& rota)
{
    QStringList facts{textOf(rota),
                      QString("%1 from %2").arg(life.salary).arg(FormateDate(life.hired))};
    for (const Fact& fact : life.facts)
        facts << textOf(fact);
    if (rota.next)
        facts << QString("from %1 on %2").arg(FormateDate(rota.joined), textOf(*rota.next));
    if (life.left != 0)
        facts << "left " + FormateDate(life.left);
    return QString("%1, %2: %3")
        .arg(life.seed)
        .arg(life.byTheHour ? "by the hour"
             : life.clocked ? "clocked"
                            : "planned",
             facts.join(", "));
}

} // namespace ravo::law
