// Of the hours that the open payslip pays, or takes back, those of weeks and months that closed
// payslips had paid, by a day of theirs.
#pragma once

#include "core/runtime/stored_types.h"

#include <map>

namespace ravo {

struct ContexteEvaluation;

using HeuresParJour = std::map<DayNumber, double>;

// Of heuresPeseesEnRetard(), payslip by payslip.
HeuresParJour heuresPeseesPassees(ContexteEvaluation& contexte, int ponderation);
// Of heuresAuDelaDuPlanning() and heuresEnPlus(), week by week.
HeuresParJour heuresPasseesAuDelaDuPlanning(ContexteEvaluation& contexte);
HeuresParJour heuresPasseesEnPlus(ContexteEvaluation& contexte);

} // namespace ravo
