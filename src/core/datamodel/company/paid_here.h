// Since when the company has been paid here, and from when on its payslips are on file: what the
// closings and purges of payslips noted.
#pragma once

#include "core/runtime/stored_types.h"

namespace ravo {

// The first month: the open one until a payslip is closed, PremierJour when nothing tells it any
// more.
DayNumber premierMoisPaye();

// From that day on, whoever was there and has no payslip was not paid. 0 until one is closed.
DayNumber debutDesBulletins();

// The last day on which what was typed counted for the payslips of that day's month: the first one
// is often paid, and what the company needs typed, once it is over.
DayNumber finDesSaisies(DayNumber jour);

// To be called in the transaction that closes a payslip of that day, or deletes those up to it.
[[nodiscard]] bool noteBulletinClos(DayNumber date);
[[nodiscard]] bool notePurge(DayNumber limite);

// The company starts anew, in another month.
[[nodiscard]] bool oubliePremierMois();

// A company that has closed months and noted nothing comes from an older version. What is left of
// its payslips tells it, once.
[[nodiscard]] bool retrouvePremierMois();

// No month has been closed here yet. Purging the old payslips doesn't bring that time back.
bool isPremierMois();

} // namespace ravo
