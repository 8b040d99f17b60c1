// What withheld_hours.h tells of absences, as it is known now or as it was when closed payslips
// paid these days: what was learnt since is the difference of the two.
#pragma once

#include "core/payroll/events/withheld_hours.h"
#include "core/payroll/events/worked_shifts.h"

namespace ravo {

std::vector<F_GHRSAL> evenementsConnus(ContexteEvaluation& contexte, Periode jours,
                                       PostesConnus connus);
double heuresRetenues(ContexteEvaluation& contexte, Periode jours, PostesConnus connus);
double ecartDesAbsences(ContexteEvaluation& contexte, std::span<const F_GHRSAL> travail,
                        Periode periode, PostesConnus connus);

} // namespace ravo
