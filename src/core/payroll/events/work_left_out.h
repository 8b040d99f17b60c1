// Work of the weeks before this company's first day here. Another program settled them, with the
// week that this day cuts; but what is told of them now was paid by none.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

#include <initializer_list>

namespace ravo {

class HistoriqueDePaie;
struct ContexteEvaluation;
struct F_GHRSAL;

// Whether the event is such work. `regle`: his first day that is paid here.
bool estOublieAilleurs(ContexteEvaluation& contexte, const F_GHRSAL& e, DayNumber regle);
// `heures` are those of a cumul in that month, which may not have been brought: then the hours that
// it paid on these lines.
double avecLesHeuresReprises(double heures, const HistoriqueDePaie& paie, Periode mois,
                             std::initializer_list<int> rubriques);
// The first week that the open payslip settles: that of its first day, or of such work.
DayNumber premierLundiARegler(ContexteEvaluation& contexte);

} // namespace ravo
