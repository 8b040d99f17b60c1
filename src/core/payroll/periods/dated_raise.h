// What is tried on closed payslips in the history of his salary: a raise that they didn't know, and
// the contracts that they did.
#pragma once

#include "core/payroll/calculation/salary_arrears.h"
#include "core/payroll/events/planned_hours.h"

namespace ravo {

// As if it had been known on its day: late hours and absences have the price of theirs.
[[nodiscard]] bool dateLAugmentation(ContexteEvaluation& contexte, DayNumber premierJour,
                                     const Augmente& augmente);

// Changes within these days of a payslip that it didn't know: they never were.
[[nodiscard]] bool oublieLesSalaires(ContexteEvaluation& contexte, Periode jours);
// Those from that day on. Answers the contract that it ended with; nothing when there were none.
[[nodiscard]] std::optional<ContratDuJour>
oublieLesSalairesDepuis(ContexteEvaluation& contexte, DayNumber premierJour, Periode jours);

} // namespace ravo
