// What the hours that somebody typed for the open month tell of those that earlier payslips paid
// for an absence, and that come off it (above 0) or are given back (below 0).
#pragma once

namespace ravo {

struct ContexteEvaluation;

// Whether he has taken them off that total himself, or added them to it.
bool sontDejaOtees(ContexteEvaluation& contexte, double heures);
// Whether the total is so far from a usual month that he may have: nobody knows.
bool peuventEtreOtees(ContexteEvaluation& contexte, double heures);

} // namespace ravo
