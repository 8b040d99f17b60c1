// What the days of a payslip lack or have too much, to be those that somebody worked or was paid as
// if he had: payslips count the days of his planning, without his absences.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

#include <optional>

namespace ravo {

struct ContexteEvaluation;

// Public holidays of these days that neither he nor his employer counted: paid by the hour, he has
// them after three months (article L3133-3), unless these hours are all that was planned. One that
// he worked counts, and his clock may say that he never comes on that weekday.
int feriesImpayes(ContexteEvaluation& contexte, const Periode& jours, double heuresPayees);

// Of a month that another program paid, whose payslip printed hours and no days: those of his
// planning, less the hours that he didn't work of the `normales`.
double joursDesHeures(ContexteEvaluation& contexte, const Periode& jours, double normales,
                      double travaillees);

// His days off on which he worked. One that took the place of another day of its week, which he had
// free instead, is no more than that one. Below 0 when he is paid by his clocked hours, and these
// leave out planned days.
int joursEnPlus(ContexteEvaluation& contexte, const Periode& jours);

// Those of whoever is paid by the hour, when a time clock knows all of them, with the holidays that
// he is paid for.
std::optional<int> joursPointes(ContexteEvaluation& contexte, const Periode& jours);

} // namespace ravo
