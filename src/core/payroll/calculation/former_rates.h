// Whether a month that is paid late is paid at its own rates.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

#include <QStringList>

namespace ravo {

struct ContexteEvaluation;

// Compares the calculated payslip with those that were closed in that month. False without any:
// then nothing tells. `changed` has the codes of the constants that may have another value now.
bool estAuxTauxDuMois(ContexteEvaluation& contexte, Periode mois, const QStringList& changed);

} // namespace ravo
