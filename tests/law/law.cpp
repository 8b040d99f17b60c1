#include "law/law.h"

#include <algorithm>
#include <cmath>

namespace ravo::law {
namespace {

using std::chrono::days;
using std::chrono::year;

double cents(double amount)
{
    return std::round(amount * 100) / 100;
}

// A year of leave, from June to May (R3141-4).
struct ReferenceYear {
    double months = 0;  // of work, or of what the law takes as work
    double weeks = 0;   // likewise
    double illness = 0; // months of it
    double pay = 0;     // of which leave is the tenth
    double taken = 0;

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

// The hours of a month by his contract.
struct Hours {
    double planned = 0;  // of the whole month
    double employed = 0; // of it, within his contract
    double unpaid = 0, illness = 0, accident = 0, leave = 0;

    double worked() const { return employed - unpaid - illness - accident; } // or on leave
};

const Terms& termsOf(const Contract& contract, Month month)
{
    const Terms* found = &contract.terms.front();
    for (const Terms& terms : contract.terms) {
        if (terms.from <= month)
            found = &terms;
    }
    return *found;
}

bool worksOn(const Contract& contract, Day day)
{
    return hoursOn(contract, day) > 0 && !isPublicHoliday(day);
}

bool isWithin(const Contract& contract, Day day)
{
    return contract.hired <= day && (!endOf(contract) || day <= *endOf(contract));
}

// Public holidays cost an absence as much as another day, and a month too.
Hours hoursOf(const Life& life, const Contract& contract, Month month)
{
    Hours hours;
    for (Day day = firstDay(month); day < firstDay(month + 1); day += days(1)) {
        const double planned = hoursOn(contract, day);
        hours.planned += planned;
        if (!isWithin(contract, day))
            continue;
        hours.employed += planned;
        for (const Absence& absence : life.absences) {
            if (day < absence.days.first || day > absence.days.last)
                continue;
            double& kind = absence.kind == Away::UnpaidAbsence  ? hours.unpaid
                           : absence.kind == Away::Illness      ? hours.illness
                           : absence.kind == Away::WorkAccident ? hours.accident
                                                                : hours.leave;
            kind += absence.halfDay ? planned / 2 : planned;
        }
    }
    return hours;
}

// Leave takes the working days (Monday to Saturday, but for public holidays) from the first that he
// would have worked to the eve of his return, within his contract.
double leaveDays(const Contract& contract, const Absence& leave, Month month)
{
    double taken = 0;
    Day day = leave.days.first;
    while (day <= leave.days.last && !worksOn(contract, day))
        day += days(1);
    for (; day <= leave.days.last || !worksOn(contract, day); day += days(1)) {
        if (day > leave.days.last && (leave.halfDay || day > leave.days.last + days(7)))
            break;
        if (!isWithin(contract, day) || monthOf(day) != month || isPublicHoliday(day) ||
            std::chrono::weekday(day) == std::chrono::Sunday)
            continue;
        taken += leave.halfDay ? 0.5 : 1;
    }
    return taken;
}

// A fixed-term contract that becomes permanent ends nothing (L1243-8, L1243-11).
bool goesOn(const Contract& before, const Contract& contract)
{
    return before.nature == Nature::FixedTerm && contract.nature == Nature::Permanent &&
           endOf(before) && *endOf(before) + days(1) == contract.hired;
}

// What each month pays beside the salary, in full, whatever part of it he worked.
double monthlyExtras(const Life& life, Month hired, Month month)
{
    double premium = 0, cars = 0;
    for (const Payment& payment : life.payments) {
        if (payment.kind == Extra::Premium && hired <= payment.month && payment.month <= month)
            premium = payment.amount;
    }
    for (const Car& car : life.cars) {
        if (monthOf(car.days.first) <= month && month <= monthOf(car.days.last))
            cars += car.value;
    }
    return premium + cars;
}

double paid(const Life& life, Extra kind, Month month)
{
    double sum = 0;
    for (const Payment& payment : life.payments) {
        if (payment.kind == kind && payment.month == month)
            sum += payment.amount;
    }
    return sum;
}

class Pay {
public:
    Pay(const Life& life, Month last) : life_(life), months_(last) {}

    std::vector<Due> everything()
    {
        for (std::size_t i = 0; i < life_.contracts.size(); ++i)
            stay(i);
        return months_;
    }

private:
    void stay(std::size_t index)
    {
        const Contract& contract = life_.contracts[index];
        const Contract* next =
            index + 1 < life_.contracts.size() ? &life_.contracts[index + 1] : nullptr;
        if (index == 0 || !goesOn(life_.contracts[index - 1], contract)) {
            years_.assign(1, {});
            hired_ = monthOf(contract.hired);
        }
        const Month last = int(months_.size());
        const Month end = endOf(contract) ? monthOf(*endOf(contract)) : last + 1;
        const bool ends = !next || !goesOn(contract, *next);
        double ofContract = 0, untaken = 0, endOfContract = 0;
        for (Month month = monthOf(contract.hired); month <= last; ++month) {
            const bool another = next && monthOf(next->hired) <= month;
            if (another && month > end)
                break;
            if (month % 12 == 6 && month > monthOf(contract.hired))
                beginYear();
            Due due = month <= end ? work(contract, month) : Due{};
            // What is paid after a departure belongs to the contract that has ended.
            if (!another)
                addExtras(due, month, month <= end);
            ofContract += due.gross();
            if (month >= end && ends) {
                due.endOfContract = endIndemnity(contract, ofContract) - endOfContract;
                endOfContract += due.endOfContract;
                years_.back().pay += due.endOfContract;
                due.untaken = untakenLeave(contract, end) - untaken;
                untaken += due.untaken;
            }
            add(months_[month - 1], due);
        }
    }

    Due work(const Contract& contract, Month month)
    {
        const Terms& terms = termsOf(contract, month);
        const Hours hours = hoursOf(life_, contract, month);
        // A month's salary doesn't depend on its length (L3242-1): an absence, or a part of a month
        // outside the contract, takes its part of the month's planned hours (Cass. soc.).
        const double hour = contract.byTheHour ? terms.pay : terms.pay / hours.planned;

        Due due;
        due.hours = hours.worked() - hours.leave;
        due.salary = cents(hour * hours.worked());
        if (contract.byTheHour)
            due.salary = cents(hour * due.hours);

        ReferenceYear& year = years_.back();
        for (const Absence& absence : life_.absences) {
            if (absence.kind == Away::PaidLeave)
                due.taken += leaveDays(contract, absence, month);
        }
        if (!contract.byTheHour)
            due.salary -= cents(due.taken * salaryOfDay(contract, month));
        due.leave = cents(takeLeave(contract, month, due.taken));

        const double before = year.earned();
        double calendar = 0;
        for (Day day = firstDay(month); day < firstDay(month + 1); day += days(1))
            calendar += isWithin(contract, day);
        year.months += calendar / (firstDay(month + 1) - firstDay(month)).count() -
                       hours.unpaid / hours.planned;
        year.weeks += (hours.employed - hours.unpaid) / (terms.hours * 12 / 52);
        year.illness += hours.illness / hours.planned;
        due.earned = year.earned() - before;
        // The tenth counts a work accident as worked, and illness at 80 % (L3141-24, I, 3° and 4°).
        year.pay += due.salary + due.leave + hour * (hours.accident + 0.8 * hours.illness);
        return due;
    }

    void addExtras(Due& due, Month month, bool employed)
    {
        const double each = employed ? monthlyExtras(life_, hired_, month) : 0;
        const double bonus = paid(life_, Extra::Bonus, month);
        due.extras = each + bonus + paid(life_, Extra::YearlyBonus, month);
        // What is paid for work and leave alike isn't paid again by leave (Cass. soc.).
        years_.back().pay += each + bonus;
    }

    // Of a day of leave: a month has 26 working days, on average.
    static double salaryOfDay(const Contract& contract, Month month)
    {
        const Terms& terms = termsOf(contract, month);
        return (contract.byTheHour ? terms.pay * terms.hours : terms.pay) / 26;
    }

    // The better of the tenth of the year that earned it and of what he would have had (L3141-24).
    double priceOfDay(const Contract& contract, Month month, const ReferenceYear& year,
                      double daysOfYear) const
    {
        const double kept = salaryOfDay(contract, month) + monthlyExtras(life_, hired_, month) / 26;
        return daysOfYear > 0 ? std::max(kept, year.pay / 10 / daysOfYear) : kept;
    }

    // Days that are left of former years come first, then those taken ahead (L3141-12).
    double takeLeave(const Contract& contract, Month month, double taken)
    {
        // He has them meanwhile (L3141-25).
        double pay = -taken * monthlyExtras(life_, hired_, month) / 26;
        for (ReferenceYear& year : years_) {
            const bool current = &year == &years_.back();
            const double ofYear = current ? taken : std::clamp(year.left(), 0.0, taken);
            pay += ofYear *
                   priceOfDay(contract, month, year, current ? year.earned() : year.entitled());
            year.taken += ofYear;
            taken -= ofYear;
        }
        return pay;
    }

    void beginYear()
    {
        ReferenceYear next;
        ReferenceYear& year = years_.back();
        if (year.left() < 0) {
            next.taken = -year.left();
            year.taken = year.entitled();
        }
        years_.push_back(next);
    }

    // L3141-28; days that were taken and never earned are paid back (L3141-29).
    double untakenLeave(const Contract& contract, Month month) const
    {
        double pay = 0;
        for (const ReferenceYear& year : years_)
            pay += year.left() * priceOfDay(contract, month, year, year.entitled());
        return cents(pay);
    }

    // L1243-8, and not for who breaks the contract or is at fault (L1243-10).
    static double endIndemnity(const Contract& contract, double gross)
    {
        const bool toTerm = !contract.left || contract.reason == Leaving::EndOfTerm;
        return contract.nature == Nature::FixedTerm && toTerm ? cents(gross / 10) : 0;
    }

    static void add(Due& to, const Due& due)
    {
        for (double Due::*part : amounts)
            to.*part += due.*part;
    }

public:
    static constexpr double Due::*amounts[] = {&Due::salary,  &Due::leave,         &Due::extras,
                                               &Due::untaken, &Due::endOfContract, &Due::hours,
                                               &Due::earned,  &Due::taken};

private:
    const Life& life_;
    std::vector<Due> months_;
    std::vector<ReferenceYear> years_;
    Month hired_ = 1;
};

Life asKnownIn(Life life, Month month)
{
    std::erase_if(life.absences, [=](const Absence& absence) { return absence.told > month; });
    for (Contract& contract : life.contracts) {
        if (contract.leavingTold > month)
            contract.left = {};
    }
    return life;
}

} // namespace

// A payslip gives what is due so far, as far as it is known, less what earlier ones gave.
std::vector<Due> due(const Life& life, Month last)
{
    std::vector<Due> payslips;
    for (Month month = 1; month <= last; ++month) {
        const Life known = asKnownIn(life, month);
        Due payslip;
        for (const Due& due : Pay(known, month).everything()) {
            for (double Due::*part : Pay::amounts)
                payslip.*part += due.*part;
        }
        for (const Due& earlier : payslips) {
            for (double Due::*part : Pay::amounts)
                payslip.*part -= earlier.*part;
        }
        payslips.push_back(payslip);
    }
    return payslips;
}

Day firstDay(Month month)
{
    return year(2026 + (month - 1) / 12) / ((month - 1) % 12 + 1) / 1;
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
    const Day movable[] = {2026y / April / 6,  2026y / May / 14, 2026y / May / 25,
                           2027y / March / 29, 2027y / May / 6,  2027y / May / 17};
    return std::ranges::count(holidays, date.month() / date.day()) != 0 ||
           std::ranges::count(movable, day) != 0;
}

double hoursOn(const Contract& contract, Day day)
{
    const Terms& terms = termsOf(contract, monthOf(day));
    const unsigned weekday = std::chrono::weekday(day).iso_encoding() - 1;
    if (terms.week)
        return (*terms.week)[weekday];
    return weekday < 5 ? terms.hours * 12 / 52 / 5 : 0;
}

std::optional<Day> endOf(const Contract& contract)
{
    return contract.left ? contract.left : contract.prolonged ? contract.prolonged : contract.term;
}

} // namespace ravo::law
