// Whether somebody was away for all of the payslip's month, by all its payslips so far, or for all
// of those before it.
#pragma once

#include "core/runtime/dates.h"

namespace ravo {

struct ContexteEvaluation;
struct F_RUB;

// On leave, with the days of another absence if he has both.
bool estEnCongeToutLeMois(ContexteEvaluation& contexte);

// Whoever works no day of a month makes no journey. That isn't asked once his contract has ended.
bool estSansTrajet(ContexteEvaluation& contexte);

// What closed payslips gave of a monthly pass for months that turned out to have no journey, below
// 0, or lack for those that have some after all. `prix` is what it is now.
double passDesMoisPasses(ContexteEvaluation& contexte, const F_RUB& pass, double prix);

// Whether his last month had none either: he was told of it then.
bool passDejaArrete(ContexteEvaluation& contexte, const F_RUB& pass);

// The first day of the month whose leave the payslip pays, or of his last one. After three months
// without any work, as those of a maternity, it is the month after the last one that he worked:
// only that and those before it tell what a day of work brings him beside his salary.
DayNumber moisApresSonTravail(ContexteEvaluation& contexte);

} // namespace ravo
