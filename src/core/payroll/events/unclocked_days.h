// Planned days of which a time clock knows little or nothing.
#pragma once

#include "core/database/record_file.h"
#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_GHRSAL.h"

#include <set>
#include <vector>

namespace ravo {

struct ContexteEvaluation;

// Those on which he had no meal, and that no absence explains.
int joursSansPointage(ContexteEvaluation& contexte, Periode jours);

// Hours of his day that a time clock told; call-outs are beside it.
bool estUnJourPointe(const F_GHRSAL& evenement);
// The last day before that one of which a time clock told them; 0 without any. He may have been
// away since, for as long as a parental leave lasts.
DayNumber dernierJourPointe(const File<F_GHRSAL>& evenements, int salarie, DayNumber avant);

// Those that are paid as planned, since nobody told anything of them, while his clock knows most of
// his others: of this file, or of his last days of work before it. None of somebody who clocks what
// differs from his planning alone.
std::set<DayNumber> joursPayesSansPointage(ContexteEvaluation& contexte, Periode jours);
// Of whoever has no planning and is paid by his clock, the weeks of these days that are not paid,
// since nobody told anything of them. None of somebody who doesn't come each week, or who had their
// hours in the others.
std::vector<Periode> semainesImpayeesSansPointage(ContexteEvaluation& contexte, Periode jours);

} // namespace ravo
