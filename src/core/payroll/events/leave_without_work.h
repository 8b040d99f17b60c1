// Leave in a month of which he works no day: beside an illness, an unpaid leave, his hire or his
// departure, or alone. He has no other salary then but for public holidays.
#pragma once

#include "core/datamodel/records/F_GHRSAL.h"
#include "core/payroll/events/leave_prices.h"

#include <optional>
#include <vector>

namespace ravo {

struct ContexteEvaluation;

// By how much these days of leave, which are of the open payslip, cost more than their part of a
// month, as ecartDesConges() tells it; nothing when he works.
std::optional<double> ecartSansTravail(ContexteEvaluation& contexte,
                                       const std::vector<F_GHRSAL>& conges);

// What the leave of a closed month takes of its salary when he works on none of its days.
std::optional<double> retenueSansTravail(ContexteEvaluation& contexte, Periode mois,
                                         PostesConnus connus);

// The days of leave that the payslip pays of joursSuspendus(): no salary had paid them, and none is
// withheld.
double congesSansPaie(ContexteEvaluation& contexte);

// What the payslip learns of closed months may leave them without a day of work, or give them one:
// their leave then takes another part of the salary. What that adds to the price of its days.
double retenueDesMoisSansTravail(ContexteEvaluation& contexte);

} // namespace ravo
