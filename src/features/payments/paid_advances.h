// What follows the payment of advances: they are noted as paid, and the payslips of the month take
// them back.
#pragma once

#include "features/payments/payment_list.h"

namespace ravo {

// Asks once for all of them, after the lines that tell what was paid. Whoever this user may not
// change, or has no open payslip, is left to the commands of the menu. False when there is nobody
// to ask about: the lines are still to be told.
bool proposeDeRetenir(std::span<const Paiement> paiements, DayNumber date, const QString& payes);

} // namespace ravo
