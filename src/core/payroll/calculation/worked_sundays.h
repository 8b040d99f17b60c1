// The Sundays and the public holidays on which somebody worked, of which some agreements pay each a
// fixed amount, whatever its hours.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

namespace ravo {

struct ContexteEvaluation;

// Those of the payslip, with what was learnt since of days that others have paid, unless these knew
// of some and paid none on that item. A Sunday that is a public holiday is one or the other, as
// long as FER_PRIX pays holidays.
double sundaysWorked(ContexteEvaluation& contexte, int item);
double holidaysWorked(ContexteEvaluation& contexte, int item);

// What he would have had for those of these days by his planning, if his payslip has these items.
double plannedSundayPay(ContexteEvaluation& contexte, Periode jours);
// Of it, what is for public holidays.
double plannedHolidayPay(ContexteEvaluation& contexte, Periode jours);

} // namespace ravo
