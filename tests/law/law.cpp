#include "law/law.h"

#include "scenarios/lawful_year.h"

#include <algorithm>
#include <cmath>

namespace ravo::law {
namespace {

using std::chrono::days;
using test::cents;

constexpr double legalHours = 151.67; // a month (L3121-27)

// --- His time

const Terms& termsOf(const Contract& contract, Month month)
{
    const Terms* found = &contract.terms.front();
    for (const Terms& terms : contract.terms) {
        if (terms.from <= month)
            found = &terms;
    }
    return *found;
}

double hoursOfWeek(const Contract& contract, Month month)
{
    double hours = 0;
    for (int day = 0; day < 7; ++day)
        hours += hoursOn(contract, firstDay(month) + days(day));
    return hours;
}

bool isEmployedOn(const Contract& contract, Day day)
{
    return contract.hired <= day && (!endOf(contract) || day <= *endOf(contract));
}

bool worksOn(const Contract& contract, Day day)
{
    return hoursOn(contract, day) > 0 && !isPublicHoliday(day);
}

struct Time {
    double planned = 0;  // hours of the whole month, public holidays included
    double employed = 0; // those within the contract
    std::array<double, 4> away{};
    double days = 0;     // employed, of the calendar
    double daysAway = 0; // whole ones, without pay

    double awayFor(Away kind) const { return away[std::size_t(kind)]; }
    // Or on leave.
    double worked() const
    {
        return employed - awayFor(Away::UnpaidAbsence) - awayFor(Away::Illness) -
               awayFor(Away::WorkAccident);
    }
};

Time timeOf(const Life& life, const Contract& contract, Month month)
{
    Time time;
    for (Day day = firstDay(month); day < firstDay(month + 1); day += days(1)) {
        const double hours = hoursOn(contract, day);
        time.planned += hours;
        if (!isEmployedOn(contract, day))
            continue;
        time.employed += hours;
        time.days += 1;
        for (const Absence& absence : life.absences) {
            if (day < absence.days.first || absence.days.last < day)
                continue;
            time.away[std::size_t(absence.kind)] += absence.halfDay ? hours / 2 : hours;
            time.daysAway += absence.kind != Away::PaidLeave && !absence.halfDay;
        }
    }
    return time;
}

// Leave takes the working days, Monday to Saturday without public holidays, from the first day that
// he would have worked to the eve of his return, within his contract (L3141-3; Cass. soc.). Those
// that he wouldn't have worked are taken in the month of the day before them that he would.
double leaveDays(const Contract& contract, const Absence& leave, Month month)
{
    double taken = 0;
    Month of = 0;
    for (Day day = leave.days.first; day <= leave.days.last || (of != 0 && !leave.halfDay);
         day += days(1)) {
        if (worksOn(contract, day)) {
            if (day > leave.days.last)
                break;
            of = monthOf(day);
        }
        taken += of == month && isEmployedOn(contract, day) && !isPublicHoliday(day) &&
                 std::chrono::weekday(day) != std::chrono::Sunday;
    }
    return leave.halfDay ? taken / 2 : taken;
}

// --- What is paid beside the salary

double paid(const Life& life, Extra kind, Month month)
{
    double sum = 0;
    for (const Payment& payment : life.payments) {
        if (payment.kind == kind && payment.month == month)
            sum += payment.amount;
    }
    return sum;
}

// Of these a month has the whole amount, whatever part of it he works, as the guide says.
double carIn(const Life& life, Month month)
{
    double value = 0;
    for (const Car& car : life.cars) {
        if (monthOf(car.days.first) <= month && month <= monthOf(car.days.last))
            value += car.value;
    }
    return value;
}

double premiumIn(const Life& life, Month hired, Month month)
{
    double premium = 0;
    for (const Payment& payment : life.payments) {
        if (payment.kind == Extra::Premium && hired <= payment.month && payment.month <= month)
            premium = payment.amount;
    }
    return premium;
}

// --- A year of leave, from June to May (R3141-4)

struct LeaveYear {
    double months = 0;  // of work, or of what the law takes as work (L3141-5)
    double weeks = 0;   // likewise
    double illness = 0; // months of it
    double pay = 0;     // of which leave is the tenth
    double cars = 0;    // beside it
    double taken = 0;
    double paid = 0; // for what was taken

    // 2.5 days a month (L3141-3), of which four weeks make one (L3141-4), and which an absence
    // lowers no more than in proportion (L3141-6); 2 for a month of illness (L3141-5-1). An
    // incomplete month counts by calendar days, as the guide says.
    double earned() const
    {
        const double whole = std::floor(weeks / 4 + 1e-6);
        return 2.5 * std::min(12.0, std::max(months, whole)) - 0.5 * illness;
    }
    // A part of a day is a day (L3141-7).
    double entitled() const { return std::ceil(earned() - 1e-6); }
    double left() const { return entitled() - taken; }
};

// A fixed-term contract that becomes permanent goes on, and pays neither its leave (L1242-16) nor
// its end (L1243-8).
bool goesOn(const Contract& contract, const Contract& next)
{
    return contract.nature == Nature::FixedTerm && next.nature == Nature::Permanent &&
           endOf(contract) && *endOf(contract) + days(1) == next.hired;
}

// --- What a life brings from its start to a month

class Pay {
public:
    Pay(const Life& life, Month last) : life_(life), last_(last) {}

    // Of each contract.
    std::vector<Due> soFar()
    {
        std::vector<Due> all;
        for (std::size_t rank = 0; rank < life_.contracts.size(); ++rank) {
            const Contract& contract = life_.contracts[rank];
            if (rank == 0 || !goesOn(life_.contracts[rank - 1], contract)) {
                years_.assign(1, {});
                hired_ = monthOf(contract.hired);
            }
            all.push_back(soFar(contract, rank + 1 < life_.contracts.size()
                                              ? &life_.contracts[rank + 1]
                                              : nullptr));
        }
        return all;
    }

private:
    Due soFar(const Contract& contract, const Contract* next)
    {
        Due due;
        const Month end = endOf(contract) ? monthOf(*endOf(contract)) : last_ + 1;
        for (Month month = monthOf(contract.hired); month <= last_; ++month) {
            const bool hasAnother = next && monthOf(next->hired) <= month;
            if (month % 12 == 6 && contract.hired <= firstDay(month) && month <= end)
                beginLeaveYear();
            if (month <= end)
                work(due, contract, month);
            // What comes after a departure belongs to the contract that has ended.
            if (!hasAnother)
                addExtras(due, month, month <= end);
        }
        if (end <= last_ && !(next && goesOn(contract, *next)))
            leave(due, contract, end);
        return due;
    }

    void work(Due& due, const Contract& contract, Month month)
    {
        const Terms& terms = termsOf(contract, month);
        const Time time = timeOf(life_, contract, month);
        const double monthDays = (firstDay(month + 1) - firstDay(month)).count();
        const double onLeave = time.awayFor(Away::PaidLeave);
        const double unpaid = time.awayFor(Away::UnpaidAbsence);
        // A month's salary doesn't depend on its days (L3242-1). So what he doesn't work of it, by
        // an absence, a hiring or a departure, costs its part of the hours of that month (Cass.
        // soc.).
        const double part = time.worked() / time.planned;
        const double hour = contract.byTheHour ? terms.pay : terms.pay / time.planned;

        double taken = 0;
        for (const Absence& absence : life_.absences)
            taken += absence.kind == Away::PaidLeave ? leaveDays(contract, absence, month) : 0;
        // The premium is paid meanwhile.
        const double meanwhile =
            (contract.byTheHour ? 0 : terms.pay) + premiumIn(life_, hired_, month);
        const double salary = cents(hour * (time.worked() - (contract.byTheHour ? onLeave : 0))) -
                              cents(taken * meanwhile / 26);
        const double leave = cents(takeLeave(contract, month, taken));
        due.salary += salary;
        due.leave += leave;
        due.taken += taken;
        due.hours += time.worked() - onLeave;

        LeaveYear& year = years_.back();
        const double before = year.earned();
        year.months += time.days / monthDays - unpaid / time.planned;
        year.weeks += (time.employed - unpaid) / hoursOfWeek(contract, month);
        year.illness += time.awayFor(Away::Illness) / time.planned;
        due.earned += year.earned() - before;
        // A work accident counts as worked, and illness at 80 % (L3141-24, I, 3° and 4°).
        year.pay += salary + leave +
                    hour * (time.awayFor(Away::WorkAccident) + 0.8 * time.awayFor(Away::Illness));

        // A part-timer has his part of the ceiling, and days without any pay have none (CSS,
        // R242-2).
        due.employed += time.days / monthDays;
        due.ceiling += (time.days - (carIn(life_, month) != 0 ? 0 : time.daysAway)) / monthDays *
                       std::min(1.0, terms.hours / legalHours);
        // The hours of a contract above the legal ones are overtime, at 25 % (L3121-28, L3121-36),
        // for the part of the salary that is paid.
        const double overtime = std::max(0.0, terms.hours - legalHours);
        due.paidHours += contract.byTheHour ? time.worked() : terms.hours * part;
        due.overtime += overtime * part;
        due.overtimePay += terms.pay * part * 1.25 * overtime / (legalHours + 1.25 * overtime);
    }

    void addExtras(Due& due, Month month, bool employed)
    {
        // What is paid for the year, for work and leave alike, isn't paid again by leave (Cass.
        // soc.).
        const double ofWork =
            paid(life_, Extra::Bonus, month) + (employed ? premiumIn(life_, hired_, month) : 0);
        const double car = employed ? carIn(life_, month) : 0;
        due.extras += ofWork + car + paid(life_, Extra::YearlyBonus, month);
        years_.back().pay += ofWork;
        years_.back().cars += car;
    }

    void beginLeaveYear()
    {
        // Days taken ahead and not earned since are taken from the next year.
        LeaveYear next, &year = years_.back();
        if (year.left() < 0) {
            next.taken = -year.left();
            next.paid = year.paid * next.taken / year.taken;
            year.taken = year.entitled();
        }
        years_.push_back(next);
    }

    // The better of the tenth and of what a day's work would have brought (L3141-24), of which a
    // month has 26 on average. `earned` are the days that the pay of the year stands for. The car
    // counts once he has to give it back (L3141-25).
    double dayOfLeave(const Contract& contract, Month month, const LeaveYear& year, double earned,
                      bool hasLeft) const
    {
        const Terms& terms = termsOf(contract, month);
        const double kept = (contract.byTheHour ? terms.pay * terms.hours : terms.pay) +
                            premiumIn(life_, hired_, month) + (hasLeft ? carIn(life_, month) : 0);
        const double tenth = (year.pay + (hasLeft ? year.cars : 0)) / 10;
        return earned > 0 ? std::max(kept / 26, tenth / earned) : kept / 26;
    }

    // The days that former years left come first, then those of this year, ahead (L3141-12).
    double takeLeave(const Contract& contract, Month month, double days)
    {
        double pay = 0;
        for (LeaveYear& year : years_) {
            const bool ahead = &year == &years_.back();
            const double taken = ahead ? days : std::min(days, year.left());
            const double paid = taken * dayOfLeave(contract, month, year,
                                                   ahead ? year.earned() : year.entitled(), false);
            year.taken += taken;
            year.paid += paid;
            pay += paid;
            days -= taken;
        }
        return pay;
    }

    void leave(Due& due, const Contract& contract, Month month)
    {
        // A tenth of all that the contract paid (L1243-8), unless he broke it or was at fault
        // (L1243-10).
        if (contract.nature == Nature::FixedTerm &&
            (!contract.left || contract.reason == Leaving::EndOfTerm))
            due.endOfContract = cents(due.gross() / 10);
        years_.back().pay += due.endOfContract;
        // He is paid the days that are left (L3141-28), and gives back what he had for days that he
        // never earned (L3141-29).
        for (const LeaveYear& year : years_)
            due.untaken += year.left() * (year.left() < 0 ? year.paid / year.taken
                                                          : dayOfLeave(contract, month, year,
                                                                       year.entitled(), true));
        due.untaken = cents(due.untaken);
    }

    const Life& life_;
    const Month last_;
    std::vector<LeaveYear> years_;
    Month hired_ = 1;
};

// --- What a payslip gives

Life asKnownIn(Life life, Month month)
{
    std::erase_if(life.absences, [=](const Absence& absence) { return absence.told > month; });
    for (Contract& contract : life.contracts) {
        if (contract.leavingTold > month)
            contract.left = {};
    }
    return life;
}

constexpr double Due::*amounts[] = {
    &Due::salary,        &Due::leave,    &Due::extras,    &Due::untaken,
    &Due::endOfContract, &Due::hours,    &Due::earned,    &Due::taken,
    &Due::employed,      &Due::ceiling,  &Due::paidHours, &Due::overtime,
    &Due::overtimePay,   &Due::employee, &Due::employer,  &Due::reduction};

void contribute(Due& payslip, test::LawfulYear& year, int contract)
{
    const test::MonthOfPay pay = year.pay(payslip.gross(), {.part = payslip.employed,
                                                            .ceiling = payslip.ceiling,
                                                            .hours = payslip.paidHours,
                                                            .overtime = payslip.overtime,
                                                            .overtimePay = payslip.overtimePay,
                                                            .contract = contract});
    payslip.employee = pay.employee;
    payslip.reduction = pay.reduction;
    payslip.employer = pay.employer + pay.reduction;
}

} // namespace

std::vector<Due> due(const Life& life, Month last)
{
    std::vector<Due> months(last);
    std::vector<Due> given(life.contracts.size());
    std::map<int, test::LawfulYear> years;
    for (Month month = 1; month <= last; ++month) {
        const Life known = asKnownIn(life, month);
        const std::vector<Due> soFar = Pay(known, month).soFar();
        int sameContract = 0;
        for (std::size_t rank = 0; rank < soFar.size(); ++rank) {
            const Contract& contract = known.contracts[rank];
            if (monthOf(contract.hired) > month)
                break;
            if (rank != 0 && !goesOn(known.contracts[rank - 1], contract))
                sameContract = int(rank);
            // A payslip gives what is due so far, as far as it is known, less what earlier ones
            // gave.
            Due payslip = soFar[rank];
            for (double Due::*amount : amounts)
                payslip.*amount -= given[rank].*amount;
            given[rank] = soFar[rank];
            // What is paid after a departure has the contributions of the departure's year.
            const Month of = endOf(contract) ? std::min(month, monthOf(*endOf(contract))) : month;
            contribute(payslip,
                       years.try_emplace((of - 1) / 12, test::LawfulYear::Rates{}).first->second,
                       sameContract);
            for (double Due::*amount : amounts)
                months[month - 1].*amount += payslip.*amount;
        }
    }
    return months;
}

// --- The calendar

Day firstDay(Month month)
{
    return std::chrono::year(2026 + (month - 1) / 12) / ((month - 1) % 12 + 1) / 1;
}

Month monthOf(Day day)
{
    const std::chrono::year_month_day date(day);
    return (int(date.year()) - 2026) * 12 + int(unsigned(date.month()));
}

// L3133-1.
bool isPublicHoliday(Day day)
{
    using namespace std::chrono;
    const year_month_day date(day);
    const month_day holidays[] = {January / 1, May / 1,      May / 8,       July / 14,
                                  August / 15, November / 1, November / 11, December / 25};
    const Day movable[] = {2026y / April / 6, 2026y / May / 14, 2026y / May / 25,
                           2027y / March / 29};
    return std::ranges::count(holidays, date.month() / date.day()) != 0 ||
           std::ranges::count(movable, day) != 0;
}

double hoursOn(const Contract& contract, Day day)
{
    const Terms& terms = termsOf(contract, monthOf(day));
    const unsigned weekday = std::chrono::weekday(day).iso_encoding() - 1;
    if (terms.week)
        return (*terms.week)[weekday];
    return weekday < 5 ? cents(terms.hours * 12 / 52 / 5) : 0;
}

std::optional<Day> endOf(const Contract& contract)
{
    return contract.left ? contract.left : contract.prolonged ? contract.prolonged : contract.term;
}

} // namespace ravo::law
