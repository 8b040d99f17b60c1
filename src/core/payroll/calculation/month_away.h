// Whether somebody was away for all of the payslip's month, by all its payslips so far, or for all
// of those before it.
#pragma once

#include "core/runtime/dates.h"

namespace ravo {

struct ContexteEvaluation;

// On leave, with the days of another absence if he has both.
bool estEnCongeToutLeMois(ContexteEvaluation& contexte);

// Whoever works no day of a month makes no journey. That isn't asked once his contract has ended.
bool estSansTrajet(ContexteEvaluation& contexte);

// The first day of the month whose leave the payslip pays, or of his last one. After three months
// without any work, as those of a maternity, it is the month after the last one that he worked:
// only that and those before it tell what a day of work brings him beside his salary.
DayNumber moisApresSonTravail(ContexteEvaluation& contexte);

} // namespace ravo
