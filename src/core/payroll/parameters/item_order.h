// The items of a payslip are calculated in the order of their numbers. One that takes the value of
// another, itself or through constants and cumuls, finds it only once that one is done.
#pragma once

#include <QStringList>

namespace ravo {

struct F_RUB;

// What the item's new place parts from the value that it takes, as "7100 avant 6200"; `ancienOrdre`
// is the order number that it had, or 0 for a new one.
QStringList valeursPrisesTropTot(const F_RUB& rubrique, int ancienOrdre);

} // namespace ravo
