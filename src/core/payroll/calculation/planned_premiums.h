// Premiums for work on Sundays, on public holidays and at night, as far as the plan counts these
// hours.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/payroll/events/worked_shifts.h"

#include <map>

namespace ravo {

struct ContexteEvaluation;
struct F_GHRSAL;

// As many hours as cost what the premiums of these days add to them.
double heuresDeMajoration(ContexteEvaluation& contexte, Periode jours,
                          PostesConnus connus = PostesConnus::CommePrevu);
// Without those of public holidays.
double heuresDesDimanchesEtNuits(ContexteEvaluation& contexte, Periode jours, PostesConnus connus);
// What he would have had on these days by his planning.
double majorationsPrevues(ContexteEvaluation& contexte, Periode jours);
// The same, at what an hour was worth by the contract of that day.
double majorationsDesJours(ContexteEvaluation& contexte, Periode jours, DayNumber contrat);
// What the planned overtime would have been paid that an absence takes of these days.
double heuresSupPerdues(ContexteEvaluation& contexte, const F_GHRSAL& absence, Periode jours);
// What a day of the leave that the payslip pays would have had, on average; -1 when no planning
// tells.
double majorationsDUnJourDeConge(ContexteEvaluation& contexte);
// Of it, what is for the public holidays within that leave; the same when the payslip gives it
// back.
double feriesDUnJourDeConge(ContexteEvaluation& contexte);
// Those of these days that absences take, as they are known now, and what part of each.
std::map<DayNumber, double> joursPerdus(ContexteEvaluation& contexte, Periode jours);
// The premiums of such parts of days, at what an hour was worth by the contract of that day.
double majorationsDesParts(ContexteEvaluation& contexte, const std::map<DayNumber, double>& parts,
                           DayNumber contrat);

} // namespace ravo
