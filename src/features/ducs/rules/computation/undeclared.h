// What is due: the period that comes next for each source, when the user leaves it to the program.
// It is the oldest that is closed and not declared or, when there is none anywhere, the current
// one.
#pragma once

#include "features/ducs/rules/computation/scope.h"

namespace ravo {

// From the oldest month that may not be declared to the open one.
Periode periodeADeclarer(const PorteeDUCS& portee, const RegistreDUCS& registre);

// Reads what the payslips of that period owe. The run is then given the period of each source, and
// the report those that it leaves. What was found to be right is noted in the register. Answers why
// the run ends there, if it does: all is declared, or a payslip cannot be read.
std::optional<BilanDUCS::Issue> choosePeriodes(PorteeDUCS& portee, RegistreDUCS& registre,
                                               BilanDUCS& bilan);

// The periods up to the last closed month that are left to declare, in a company that declares
// here. None when a payslip cannot be read.
std::vector<F_DUCS1> resteADeclarer();

} // namespace ravo
