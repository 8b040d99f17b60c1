// Somebody of whom a clerk tells two or three ordinary facts in three months, drawn from a seed.
// Some of them are learnt once their month is closed.
#pragma once

#include "law/drawn_shifts.h"

namespace ravo::law {

inline constexpr int monthsOfFacts = 3;

enum class What {
    Absence, // and leave, illness, overtime: an event of that nature
    Clocked,
    CallOut,
    Bonus,
    Raise,
    OtherHours,
    Amendment,
    AmendmentEnds,
    Leaves
};

struct Told {
    What what = What::Absence;
    Periode days = {};
    const char* nature = nullptr;
    std::optional<double> hours = {};
    Shift shift = off;
    double amount = 0;    // of a bonus, or the new salary
    std::size_t post = 0; // of the new hours
    bool isLate = false;
    int monthsLate = 1;
    bool isCorrected = false; // when it is late: until then something else was told of its day
};

struct Person {
    int seed = 0;
    std::size_t post = 0;
    double salary = 0;
    bool forTheSeason = false;
    bool planned = false;
    int kept = 0;        // item of the allowances, when his salary is kept
    DayNumber hired = 0; // in the first month; 0 if he was there long before
    bool isHiredLate = false;
    std::vector<Told> facts;

    bool byTheHour() const { return forTheSeason; }
};

// What was agreed with him, and not what happens on a day.
bool isAgreement(const Told& fact);
QString textOf(const Person& person);
Shifts shiftsOf(const Person& person, Opening opening);

Person drawPerson(int seed, Opening opening);
// More of them, in any shifts, learnt later, or put right: and some were hired in the first month.
Person drawBusyPerson(int seed, Opening opening);

} // namespace ravo::law
