// Payslips that pay a month closed before them, as that of a forgotten contract. They carry the
// dates of that month, whose payment is over: they are paid with the month that was open at their
// closing.
#pragma once

#include "core/database/file_set.h"
#include "core/datamodel/company/payroll_parameters.h"

#include <vector>

namespace ravo {

struct F_HAFF;

// Notes on a payslip that is being closed how late it is.
void noteRetard(F_HAFF& bulletin);

// Whether it is dated within that period, or was closed late during one of its months.
bool sePaieAvec(const F_HAFF& bulletin, const Periode& periode);

// The date of the earliest one that may have been closed late during that period.
DayNumber premierRetardPossible(const Periode& periode);

// Those of the employee that were closed late during that period, by date. Payslips that older
// versions closed don't tell.
std::vector<F_HAFF> bulletinsEnRetard(FileOwner& owner, int salarie, const Periode& periode);

} // namespace ravo
