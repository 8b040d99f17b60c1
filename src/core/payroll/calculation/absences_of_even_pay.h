// What absences take of a salary that is the same all year, once it turns out that he began or left
// within their month: closed payslips had counted the planned hours of a whole one.
#pragma once

#include "core/payroll/events/withheld_hours.h"

#include <map>
#include <vector>

namespace ravo {

struct ContexteEvaluation;

// Those that such a salary pays in a whole month with absences.
double heuresDUnMoisEntier(ContexteEvaluation& contexte, DayNumber jour);
// The part of a month's salary that these absences owe more, beside `jours`, which are taken back.
// An hour costs its part of the contract's now, and at most what is left of the month; that of a
// day beside his contract gives back what it took. 0 for another salary.
double partRepriseDesAbsences(ContexteEvaluation& contexte, const std::vector<Periode>& jours,
                              const Periode& mois,
                              const std::map<DayNumber, AbsenceDuJour>& absences);

} // namespace ravo
