// Two months of somebody who works in shifts, drawn from a seed: nights, Sundays and public
// holidays, clocked hours and absences, other hours in mid-month. No model says what they are due:
// the same months are told in several ways (told_shifts.h).
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

#include <QString>

#include <array>
#include <map>
#include <optional>
#include <vector>

namespace ravo::law {

// In minutes after midnight; one that ends before it starts goes on the next day.
struct Shift {
    int start = 0, end = 0;

    double hours() const;
    bool operator==(const Shift&) const = default;
};
inline constexpr Shift off;

struct Post {
    const char* name;
    double hours; // a month
    bool onHolidays;
    std::array<Shift, 7> week;                          // from Monday
    std::optional<std::array<Shift, 7>> otherWeek = {}; // it takes turns with that one

    Shift on(DayNumber day) const;
};
// From `teams` on their weeks take turns.
extern const std::vector<Post> posts;
inline constexpr std::size_t teams = 10;

// Natures of the standard plan.
inline constexpr char clocked[] = "1000", unpaid[] = "0100", ill[] = "0110", injured[] = "0120",
                      onLeave[] = "0200", overtime[] = "0300", complementary[] = "0320",
                      training[] = "0500", paidRest[] = "0510";

struct Fact {
    const char* nature = clocked;
    Periode days = {};
    Shift shift = off;                // that was clocked
    std::optional<double> hours = {}; // of an absence that isn't a whole day
};

struct Agreed {
    DayNumber from = 0;
    std::size_t post = 0;
    double salary = 0; // a month, or an hour
};

struct Raise {
    DayNumber from = 0;
    int percent = 0;
};

struct Shifts {
    std::uint64_t seed = 0;
    DayNumber hired = 0;
    DayNumber left = 0;
    bool byTheHour = false;
    bool forTheSeason = false; // by the hour, and all that he works is clocked
    bool planned = false;      // his planning is generated each month
    bool inPairs = false;      // overtime of weeks that take turns is that of both together
    std::vector<Agreed> agreed;
    bool amended = false; // otherwise a month that changes it has two payslips
    std::optional<Raise> raise = {};
    std::vector<Fact> facts;       // none has a day of another
    Fact mistake;                  // what didn't happen, on another day
    std::map<int, double> bonuses; // by month, for the work of the month
};

// The first month of the company; months count from it.
struct Opening {
    int year = 2026, month = 10;

    DayNumber firstDay(int ofMonth) const;
    int monthOf(DayNumber day) const;
};
inline constexpr int monthsWithFacts = 2;

enum class Weeks { AllTheSame, TakeTurns, InPairs, OfTheSeason, OfAnotherTeam };
Shifts drawShifts(std::uint64_t seed, Opening opening, Weeks weeks = Weeks::AllTheSame);
// Whether it takes its turn.
bool isOtherWeek(DayNumber day);
QString textOf(const Fact& fact);
QString textOf(const Shifts& shifts);
Shift plannedOn(const Shifts& shifts, DayNumber day);
// The same, if it were no public holiday.
Shift weekdayOf(const Shifts& shifts, DayNumber day);

} // namespace ravo::law
