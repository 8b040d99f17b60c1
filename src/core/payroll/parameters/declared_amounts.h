// The amounts that declarations and exchanges read from the payroll, each defined by cumuls or by
// elements of items.
#pragma once

#include <QStringList>

#include <functional>

namespace ravo {

// Creates or refreshes those of the field list "csv/ChampsKelmPaie-N4DS.csv" (see
// data/csv/README.md) in the open company, in one transaction. Empty when it is done, else why not.
// `remplace` is given the codes of those that would change, as the user or an item changed them:
// they stay as they are if it answers false.
[[nodiscard]] QString
TCreationDesVariables(const std::function<bool(const QStringList& codes)>& remplace);
// Asks the user about them.
[[nodiscard]] QString TCreationDesVariables();

} // namespace ravo
