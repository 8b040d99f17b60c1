// One employee's working life, as facts alone. The law (law.h) says what it is due, and a company
// of the program pays it: one of up to 10 people, closed on no day but public holidays, where
// nobody worked before January 2026.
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
    double pay = 0;                // a month, or an hour, with the overtime of these hours
    std::optional<Week> week = {}; // his own planning; without one, his hours from Monday to Friday
    bool drives = false; // a lorry: what he has above 35 hours a week is the equivalent of these
};

enum class Nature { Permanent, FixedTerm, Seasonal };
enum class Leaving { Resignation, Dismissal, EndOfTerm };

// A permanent contract that starts on the day after a fixed-term one goes on with it.
struct Contract {
    Nature nature = Nature::Permanent;
    // Paid for the hours that he works and for public holidays: the user types them each month.
    bool byTheHour = false;
    Day hired;
    // In which the user learns that he was hired; 0: that of the hiring. Each month before has a
    // payslip of its own then. Of the first contract alone.
    Month hiredTold = 0;
    std::optional<Day> term = {};      // of one that isn't permanent
    std::optional<Day> prolonged = {}; // its new term
    std::optional<Day> left = {};      // without it, a fixed-term contract ends on its term
    Leaving reason = Leaving::Resignation;
    Month leavingTold = 0;     // in which the user types it; 0: that of the departure
    bool settledAlone = false; // his further payslip is then closed before its month
    std::vector<Terms> terms = {};
    // Whole weeks without work, or with few hours, as a school's holidays: his salary is the same
    // all year. His terms have a week then.
    std::vector<Days> free = {};
    Week freeWeek = {};
};

// Nobody's salary is maintained while he is ill.
enum class Away { UnpaidAbsence, Illness, WorkAccident, PaidLeave };

struct Absence {
    Away kind = Away::UnpaidAbsence;
    Days days;
    bool halfDay = false; // half of its only day or, unpaid, of each of its days
    Month told = 0;       // in which the user types it; 0: that of its first day
};

enum class Extra {
    Bonus,       // for the work of the month: leave takes it into account
    Commission,  // likewise for his own sales: a day of leave would have brought some
    YearlyBonus, // once, for work and leave alike
    Premium,     // each month from this one on, in full, until another amount or the departure
    Seniority,   // likewise; nobody has both
};

struct Payment {
    Extra kind = Extra::Bonus;
    Month month = 1;
    double amount = 0;
};

// Hours beyond those of his contract: of a part-timer complementary ones. Whoever is paid by the
// hour may have fewer, which are negative here.
struct MoreHours {
    Month month = 1;
    double hours = 0;     // overtime up to the eighth hour of a week
    double stillMore = 0; // and after it
};

// It counts in full in each month that it touches, and he keeps it while he is away.
struct Car {
    Days days;
    double value = 0; // a month
};

// Leave of the year that ended in May 2025, which he has earned whole.
struct FormerLeave {
    double left = 0; // of its 30 days
    double pay = 0;  // of that year
};

struct Life {
    std::vector<Contract> contracts = {};
    std::optional<FormerLeave> formerLeave = {};
    std::vector<Absence> absences = {};
    std::vector<Payment> payments = {};
    std::vector<MoreHours> moreHours = {};
    std::vector<Car> cars = {};
    std::vector<Month> secondPayslips = {}; // months that are paid in two parts
    bool planned = false;                   // his planning is generated each month
    bool hasFund = false; // a fund counts his days of leave and pays them (L3141-32)
};

} // namespace ravo::law
