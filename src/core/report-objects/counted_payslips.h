// What a report of some days counts of the payslip that is still open.
#pragma once

#include "core/payroll/constants/history_sums.h"

#include <functional>

namespace ravo {

struct ContexteTraitement;

// The open payslip belongs to the last day of its month, as it will once it is closed: the reports
// of the parts of a month add up to it.
DemandeCumul askRapport(const Periode& periode);

// The handler of reports/non-calcules.xml, which shows the value "nonCalcules".
constexpr int champNonCalcules = 36;

// Names those whose payslip of the open month is still to calculate, and so is in no total. Empty
// when there is none, or no open month. Every screen and page that shows such amounts says it.
QString nonCalcules(const std::function<bool(const F_SAL&)>& concerne = {});
// The same of one employee, on a page of his own.
QString nonCalcule(const F_SAL& salarie);
// And among the employees of a run: one, those picked by hand, or those of its criteria.
QString nonCalcules(ContexteTraitement& traitement, int salarie, bool choisis);

} // namespace ravo
