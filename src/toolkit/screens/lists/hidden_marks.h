// What a command on the ticked rows works on. Ticks stay while a filter hides their rows.
#pragma once

#include "core/forms/marks/marked_set.h"

namespace ravo {

class ContexteListe;

// Without any tick, the selected rows.
EnsembleMarques marquesOuSelection(const ContexteListe& liste, const EnsembleMarques* marques);

// Before a command runs on the ticked rows: whoever no longer sees them all is asked.
bool confirmeLesMarques(ContexteListe& liste, const EnsembleMarques& marques);

} // namespace ravo
