// One employee's working life, as facts alone. The law (law.h) says what it is due, and a company
// of the program pays it.
#pragma once

#include <array>
#include <chrono>
#include <optional>
#include <vector>

namespace ravo::law {

using Day = std::chrono::sys_days;

struct Days {
    Day first, last; // both included
};

// Months count from January 2026.
using Month = int;

// Hours of each day, from Monday.
using Week = std::array<double, 7>;

// What was agreed, from the first day of a month on (the first terms: from the hiring).
struct Terms {
    Month from = 1;
    double hours = 151.67;         // a month
    double pay = 0;                // a month, or an hour
    std::optional<Week> week = {}; // his own planning; without one, his hours from Monday to Friday
};

enum class Nature { Permanent, FixedTerm };
enum class Leaving { Resignation, Dismissal, EndOfTerm };

struct Contract {
    Nature nature = Nature::Permanent;
    bool byTheHour = false;
    Day hired;
    std::optional<Day> term = {};      // of a fixed-term contract
    std::optional<Day> prolonged = {}; // its new term
    std::optional<Day> left = {};
    Leaving reason = Leaving::Resignation;
    Month leavingTold = 0; // in which the user types it; 0: that of the departure
    std::vector<Terms> terms;
};

enum class Away { UnpaidAbsence, Illness, WorkAccident, PaidLeave };

struct Absence {
    Away kind = Away::UnpaidAbsence;
    Days days;
    bool halfDay = false;
    Month told = 0; // in which the user types it; 0: that of its first day
};

enum class Extra { Bonus, YearlyBonus, Premium }; // a yearly one is paid for work and leave alike

struct Payment {
    Extra kind = Extra::Bonus;
    Month month = 1;
    double amount = 0;
};

struct Car {
    Days days;
    double value = 0; // a month
};

struct Life {
    std::vector<Contract> contracts;
    std::vector<Absence> absences;
    std::vector<Payment> payments;
    std::vector<Car> cars;
    std::vector<Month> secondPayslips; // months that are paid in two parts
};

} // namespace ravo::law
