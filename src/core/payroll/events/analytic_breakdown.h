// Spreads the value of an event over analytic accounts, so that the accounting reports can give the
// cost of pay by axis.
#pragma once

#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/records/F_GHRSAL.h"

namespace ravo {

struct ContexteEvaluation;

// Adds to the employee's analytic lines. Provisional lines are kept apart from the others, since
// each calculation of the payslip replaces them.
void EVT_VentileEvenement(ContexteEvaluation& contexte, const F_GHR& nature,
                          const F_GHRSAL& evenement, bool provisoire);

// Removes what events, whichever they are, gave the employee for the nature's item and constant.
void EVT_AnnuleVentilation(ContexteEvaluation& contexte, const F_GHR& nature);

void deleteVentilationsProvisoires(ContexteEvaluation& contexte);

} // namespace ravo
