#include "law/calendar.h"

#include <algorithm>
#include <cmath>

namespace ravo::law {

using namespace std::chrono;

Day firstDay(Month month)
{
    return year(2026 + (month - 1) / 12) / ((month - 1) % 12 + 1) / 1;
}

Month monthOf(Day day)
{
    const year_month_day date(day);
    return (int(date.year()) - 2026) * 12 + int(unsigned(date.month()));
}

// L3133-1.
bool isPublicHoliday(Day day)
{
    const year_month_day date(day);
    const month_day holidays[] = {January / 1, May / 1,      May / 8,       July / 14,
                                  August / 15, November / 1, November / 11, December / 25};
    const Day movable[] = {2026y / April / 6, 2026y / May / 14, 2026y / May / 25,
                           2027y / March / 29};
    return std::ranges::count(holidays, date.month() / date.day()) != 0 ||
           std::ranges::count(movable, day) != 0;
}

const Terms& termsOf(const Contract& contract, Month month)
{
    const Terms* found = &contract.terms.front();
    for (const Terms& terms : contract.terms) {
        if (terms.from <= month)
            found = &terms;
    }
    return *found;
}

double hoursOn(const Contract& contract, Day day)
{
    const Terms& terms = termsOf(contract, monthOf(day));
    const unsigned rank = weekday(day).iso_encoding() - 1;
    for (const Days& free : contract.free) {
        if (free.first <= day && day <= free.last)
            return contract.freeWeek[rank];
    }
    if (terms.week)
        return (*terms.week)[rank];
    return rank < 5 ? std::round(terms.hours * 12 / 52 / 5 * 100) / 100 : 0;
}

double partOfWeek(const Contract& contract, Day day)
{
    const double hours = hoursOn(contract, day);
    const Day monday = day - (weekday(day) - Monday);
    double ofWeek = 0;
    for (Day each = monday; each < monday + weeks(1); each += days(1))
        ofWeek += hoursOn(contract, each);
    return ofWeek == 0 ? 1 / 7.0 : hours / ofWeek;
}

bool worksOn(const Contract& contract, Day day)
{
    return hoursOn(contract, day) > 0 && !isPublicHoliday(day);
}

std::optional<Day> endOf(const Contract& contract)
{
    return contract.left ? contract.left : contract.prolonged ? contract.prolonged : contract.term;
}

bool isEmployedOn(const Contract& contract, Day day)
{
    return contract.hired <= day && (!endOf(contract) || day <= *endOf(contract));
}

} // namespace ravo::law
