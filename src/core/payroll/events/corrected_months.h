// The months that the lines of closed payslips are for: what one of them learnt of earlier months
// is on the same lines as its own, and may leave nothing of them.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

namespace ravo {

struct ContexteEvaluation;

// Those of the payslips of `mois`, from the first that they corrected, or that these did.
Periode moisDesLignes(ContexteEvaluation& contexte, Periode mois);

// Of joursDejaPayes(), with those whose meals alone were learnt late.
Periode moisDesLignesDejaPayees(ContexteEvaluation& contexte);

} // namespace ravo
