// The amounts that declarations and exchanges read from the payroll, each defined by cumuls or by
// elements of items.
#pragma once

#include <QString>

namespace ravo {

// Creates or refreshes those of the field list "csv/ChampsKelmPaie-N4DS.csv" (see
// data/csv/README.md) in the open company, in one transaction. Empty when it is done, else why not.
[[nodiscard]] QString TCreationDesVariables();

} // namespace ravo
