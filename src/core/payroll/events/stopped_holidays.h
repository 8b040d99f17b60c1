// Who works on public holidays may have one off all the same, when his line stands still: his clock
// says 0 for it. It is then as one that his planning takes off, and costs him nothing (article
// L3133-3).
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

#include <span>
#include <vector>

namespace ravo {

class HeuresPrevues;
struct ContexteEvaluation;
struct F_GHRSAL;

// Takes such days off the planned hours, but for those that were moved, which stay days of work.
void chomeLesFeriesArretes(ContexteEvaluation& contexte, HeuresPrevues& prevues,
                           std::span<const F_GHRSAL> evenements);

// One of a week in which he worked on a day off was moved there. Not the 1st of May: it is a day
// off for all, and its hours can't be worked on another one (articles L3133-2 and L3133-4).
struct FerieDeplace {
    DayNumber jour = 0;
    DayNumber travaille = 0;
};
std::vector<FerieDeplace> feriesDeplaces(ContexteEvaluation& contexte, Periode jours);

} // namespace ravo
