// Of the hours that the open payslip pays, or takes back, by a day of theirs, those of weeks and
// months that closed payslips had paid; or all of them, when he has two contracts in its days.
#pragma once

#include "core/runtime/stored_types.h"

#include <map>

namespace ravo {

struct ContexteEvaluation;

using HeuresParJour = std::map<DayNumber, double>;

enum class Jours { DejaPayes, Tous };

// Of heuresPeseesEnRetard() and heuresPesees(), contract by contract.
HeuresParJour heuresPeseesParContrat(ContexteEvaluation& contexte, int ponderation, Jours jours);
// Of heuresAuDelaDuPlanning() and heuresEnPlus(), week by week; those that were entered with their
// dates have them.
HeuresParJour semainesAuDelaDuPlanning(ContexteEvaluation& contexte, Jours jours);
HeuresParJour semainesEnPlus(ContexteEvaluation& contexte, Jours jours);
// Without those that the hours of the period hold, when somebody typed these.
HeuresParJour semainesPayeesEnPlus(ContexteEvaluation& contexte, Jours jours);

} // namespace ravo
