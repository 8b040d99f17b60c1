// Whoever works in a rota, and what the law owes him for some months: his salary less what he
// missed of it, or the hours of his clock, overtime by the weeks that count together, and the
// premiums of the plan for nights, Sundays and public holidays.
#pragma once

#include "law/plannings.h"

#include <memory>

namespace ravo::law {

struct Rota {
    double hours = 0; // of its contract, a month
    bool onHolidays = false;
    std::vector<ShiftWeek> weeks;          // in turn, from 29 December 2025
    int together = 1;                      // of which the overtime is counted together
    std::shared_ptr<const Rota> next = {}; // the one of his next team
    DayNumber joined = 0;                  // when he joins it
    int pause = 0;                         // in minutes, after four hours of a long shift

    Shift on(DayNumber day) const; // whatever day it is
    Shift plannedOn(DayNumber day) const;
    Shift pauseOf(Shift shift) const; // in minutes after the midnight that it starts after
    double worked(Shift shift) const;
};

// Of the same hours.
struct OtherTeam {
    std::size_t rota = 0;
    DayNumber from = 0;
};

struct RotaLife {
    std::uint64_t seed = 0;
    std::size_t rota = 0;
    DayNumber hired = 0, left = 0;
    double salary = 0;       // a month
    bool clocked = false;    // all his work
    std::vector<Fact> facts; // none has a day of another
    bool byTheHour = false;  // for a season: then his clock is all that he is paid by
    OtherTeam next = {};
    bool isNoted = true; // by his clock, or by generating his planning
    // His other team, or his departure, once the month in which it came is closed.
    bool isToldLate = false;
};

std::vector<Rota> drawRotas(std::uint64_t seed);
Shift earlier(Shift shift, double hours); // he leaves
Rota rotaOf(const RotaLife& life, const std::vector<Rota>& rotas);

// What happens to them, from the simplest on.
enum class Lives { AsPlanned, OtherHours, Absences, Leave, TwoTeams };
RotaLife drawRotaLife(std::uint64_t seed, const std::vector<Rota>& rotas, Periode months,
                      Lives lives);

// Without leave.
struct RotaPay {
    double salary = 0;   // less what he missed
    double ordinary = 0; // hours that it doesn't pay, without a premium
    double overtime = 0;
    double sundays = 0, holidays = 0, nights = 0;
    double mayBe = 0; // 1 May doubles the premium of its overtime: other tests say which that is

    double total() const { return salary + ordinary + overtime + sundays + holidays + nights; }
};
// Of the premiums of the plan, in percent.
inline constexpr double premium = 25;
double hourlyRate(const RotaLife& life, const Rota& rota);
RotaPay dueFor(const RotaLife& life, const Rota& rota, Periode months);

QString textOf(const Rota& rota);
QString textOf(const RotaLife& life, const Rota& rota);

} // namespace ravo::law
