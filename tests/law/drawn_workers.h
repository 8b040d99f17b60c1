// People whom a time clock knows, and no planning: by seasons, for a replacement, or now and then.
#pragma once

#include "support/payroll/hands.h"

#include <cstdint>
#include <vector>

namespace ravo::law {

// Months count from January 2026. In these they may work.
inline constexpr int monthsOfWork = 10;
int monthOf(DayNumber day);
double hoursOf(const test::ClockedLine& shift);

enum class Kind { Season, Replacement, Extra };

struct Stay {
    Periode days;
    DayNumber firstTerm = 0; // before it was prolonged
};

struct Worker {
    std::uint64_t seed = 0;
    Kind kind = Kind::Season;
    double price = 0;
    double hours = 0; // a month, by his contract
    std::vector<Stay> stays = {};
    std::vector<test::ClockedLine> shifts = {};
    Periode stoppage = {};
    bool isAccident = false;
    DayNumber forgotten = 0;    // a shift that is told a month later
    bool isStoppedLate = false; // so is his stoppage
};

Worker drawWorker(std::uint64_t seed);
QString textOf(const Worker& his);

} // namespace ravo::law
