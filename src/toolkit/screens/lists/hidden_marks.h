// Ticks stay while a filter hides their rows.
#pragma once

namespace ravo {

class ContexteListe;
class EnsembleMarques;

// Before a command runs on the ticked rows: whoever no longer sees them all is asked.
bool confirmeLesMarques(ContexteListe& liste, const EnsembleMarques& marques);

} // namespace ravo
