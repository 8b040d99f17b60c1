// A part-timer's hours beyond his contract have a lower premium up to a tenth of its hours, of the
// month in which he worked them (articles L3123-28 and L3123-29), whenever they are paid.
#pragma once

namespace ravo {

class DonneesDePaie;
struct ContexteEvaluation;
struct F_GHRSAL;

// Whether the event counts in that cumul.
bool alimente(DonneesDePaie& donnees, const F_GHRSAL& evenement, int cumul);

// Of the hours of earlier months that the open payslip takes from dated events, those within the
// tenth of theirs. `cumul` is the one that counts his extra hours.
double heuresSousLeDixieme(ContexteEvaluation& contexte, int cumul);

} // namespace ravo
