// The day on which a company pays its payslips, which they print: it is typed once.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/runtime/dates.h"

namespace ravo {

// That day, or the Friday before: a bank would pay a transfer of a weekend only afterwards.
DayNumber bankDay(DayNumber jour);

// For the open month: as on most of its payslips, else as last month. The last bank day of the
// month until another one was typed.
DayNumber jourDePaie();

// The day of `autre` that `jour` is of `mois`, or as many days after its end: the Friday before, if
// it is of a weekend.
DayNumber jourDePaieDansUnAutreMois(DayNumber jour, const Periode& mois, const Periode& autre);

} // namespace ravo
