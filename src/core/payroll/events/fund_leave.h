// Leave that a fund pays in the employer's place (articles L3141-32 and D3141-12 of the Labour
// Code: building trade, shows, transport, docks). The fund counts its days. For the employer it is
// hours that he doesn't pay, of a nature whose unit for the fund is the hour.
#pragma once

#include "core/datamodel/records/F_GHRSAL.h"

#include <vector>

namespace ravo {

struct ContexteEvaluation;

// Gives the open leave among these stored events of the context's employee the nature that it has
// for whoever pays it, as his record says by now: leave is entered as leave, whoever that is.
// Answers whether any event has changed. A plan that has no nature for the fund keeps what was
// entered.
bool confieLesConges(ContexteEvaluation& contexte, const std::vector<F_GHRSAL>& evenements);

// The hours that he would have worked on the days of that leave. Its public holidays are paid.
double heuresDuConge(ContexteEvaluation& contexte, const F_GHRSAL& conge);

} // namespace ravo
