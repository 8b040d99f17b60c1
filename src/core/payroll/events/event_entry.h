// The events that a user types one by one: what may be changed of them, and their writing. The
// writers are the work of a LotDeTemps; one that answers false has said why.
#pragma once

#include "core/datamodel/records/F_GHRSAL.h"

#include <span>

namespace ravo {

struct ContexteEvaluation;
struct F_GHR;
struct F_RENSSAL;

// A closed payslip has paid it, or a recording has put it on the open one.
bool isFrozen(const F_GHRSAL& evenement, const F_GHR* nature, const F_RENSSAL& fiche);

// For the context's employee, valid from the first day that may still count. With `suivants`, the
// natures that follow its own get an event too.
bool createEvenementSaisi(ContexteEvaluation& contexte, F_GHRSAL evenement, bool suivants);

// Both refuse when the stored event is no longer `lu`, which is what the user saw.
bool editEvenementSaisi(ContexteEvaluation& contexte, const F_GHRSAL& lu, F_GHRSAL saisi);
bool cancelEvenement(ContexteEvaluation& contexte, const F_GHRSAL& lu);

// Ends every entry: values the events, and stores again the hours worked on their days, which the
// weekly grid works out from all its lines. `saisis` are the events as they are and as they were.
[[nodiscard]] bool finishSaisie(ContexteEvaluation& contexte, std::span<const F_GHRSAL> saisis);
// The second half, as after a cancellation.
[[nodiscard]] bool recomputeHeures(ContexteEvaluation& contexte, std::span<const F_GHRSAL> saisis);

} // namespace ravo
