// The days of the law, and the hours that a contract plans for them.
#pragma once

#include "law/life.h"

namespace ravo::law {

Day firstDay(Month month);
Month monthOf(Day day);
bool isPublicHoliday(Day day);

const Terms& termsOf(const Contract& contract, Month month);
// Planned for a day by his contract, whether it has begun, has ended or is suspended.
double hoursOn(const Contract& contract, Day day);
// Of the hours of its week, or of its days when it has none: leave is earned all the same.
double partOfWeek(const Contract& contract, Day day);
bool worksOn(const Contract& contract, Day day);

// The last day, once it is known.
std::optional<Day> endOf(const Contract& contract);
bool isEmployedOn(const Contract& contract, Day day);

} // namespace ravo::law
