// The sets of cumuls in groups, amounts, natures and totals of hours. They know a cumul by its
// number alone, which another of the user's cumuls may be given once it is deleted.
#pragma once

#include <QStringList>

namespace ravo {

// What they are called, but for the group of all the user's cumuls.
QStringList ensemblesAvecCumul(int numero);
// Takes it out of them, and of what events feed.
[[nodiscard]] bool retireCumulDesEnsembles(int numero);

} // namespace ravo
