// The numbers under which the company is attached to a fund, and the five that an employee may
// name.
#pragma once

#include "core/payroll/employees/fund_slots.h"

#include <optional>

namespace ravo {

// Modal. Fund 0 lists those of every fund.
void RattachementCaisse_L_GereRattachements(int caisse, bool modifiable = true);
std::optional<F_RATTACHEMENTCAISSE> RattachementCaisse_L_ChoisitRattachement(int caisse,
                                                                             const QString& depart);

// Whether an employee is attached to one of the fund's numbers.
bool rattachementsUtilises(int caisse);

// For a binder: 1 to 5 are the slots' funds, 11 to 15 their numbers, 21 to 25 their labels.
ValueRef RattachementCaisse_ResoutChamp(CasesRattachement& cases, int numero);

// Lets the user fill or empty slot 1 to 5; true when it changed.
bool RattachementCaisse_ChoisitPourCase(int numero, CasesRattachement& cases);

void declareFundAttachmentSamples();

} // namespace ravo
