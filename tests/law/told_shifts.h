// Months of shifts as a company of the program pays them, by the way in which its user tells them.
#pragma once

#include "law/drawn_shifts.h"

#include <QStringList>

namespace ravo::law {

enum class WayToTell {
    InTime,
    Late,         // each fact a month later
    Corrected,    // clocked hours are wrong at first, and put right a month later
    AsPlanned,    // the days that went as planned are clocked too
    DatedByNight, // so they are, by a file a month, with nights in two parts of one date
    DatedByMorning,
    WithAMistake, // something didn't happen, and is taken back a month later
    GivenAgain,   // what happens on one day is taken back a month later, and given again after
    InTwoPayslips,
    PlannedWrong, // each month is calculated with another planning first
    AsExtraHours, // hours beyond his contract are entered as such, with their date
    InOnePayslip, // a month that changes what was agreed is paid at once
    InParts,      // each absence in two
    WithHours,    // those of unpaid absences are typed
    OnceCalculated,
    RaisedLate,            // a raise is learnt a month later
    RaisedOnceTold,        // each fact a month later, and the raise after that
    TooShort,              // the last day of an absence comes a month later
    TooLong,               // an absence has one more day, which is taken back a month later
    InOneFile,             // all that he clocked in a month
    LastOneLate,           // so it is, and the last fact comes a month later
    AmendedLate,           // other hours and days are learnt one or two months later
    AmendedOnceTold,       // and so is each fact
    AmendedLateAndClocked, // so are the hours that he worked since
    AmendedOnceClocked,    // his hours were known in time
    AmendedAndCorrected,   // he was clocked as he was planned until then
    WithoutPlanning,       // his time clock alone tells on which days he comes
    GoneLate,              // his departure is learnt two months later, and all else one month
};

struct ToldShifts {
    Shifts shifts;
    WayToTell way = WayToTell::InTime;
};

// Those that a part-timer worked beyond his contract on that day, and nothing else in the week; 0
// when they can't be told so. Without their times, they are those of the day's work.
double extraHours(const Shifts& shifts, const Fact& fact);

// As it counts public holidays too.
double hoursOfAbsence(const Shifts& shifts, Periode days);
// Whether he was to work on the day after that absence, and nothing else happened on it.
bool canBeLonger(const Shifts& shifts, const Fact& fact);

// That of each post has its rank after this number.
inline constexpr int firstPlanning = 10;
// Sundays, public holidays, nights and meals have a price, and are counted by themselves.
void countPremiums();
void createPlannings();

// The cumul of the minimum wages that the general reduction compares the gross pay with.
inline constexpr int minimumWagesOfReduction = 128;

// All his payslips together.
struct PaidShifts {
    double gross = 0;
    double leave = 0;            // what leave adds to it, and takes from it
    double leavePaid = 0;        // what it adds
    double meals = 0;            // their number
    double arrears = 0;          // that remarks name
    std::map<int, double> items; // of the gross pay, by their numbers
    QStringList remarks;
};

// Side by side.
std::vector<PaidShifts> pay(const std::vector<ToldShifts>& told, Opening opening);

} // namespace ravo::law
