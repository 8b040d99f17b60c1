// The form in which one event is typed. It stores nothing: the screen that opened it does, for one
// employee or for several.
#pragma once

#include "core/datamodel/records/F_GHRSAL.h"

#include <functional>

namespace ravo {

class SalarieMontre;

// Asks for a nature, then for the event; its nature is blank when the user gives up.
F_GHRSAL enterEvenement(SalarieMontre& montre, bool absences, DayNumber jour);
// Shows a new one again, as it was typed. False when the user gives up.
bool takeOverEvenement(SalarieMontre& montre, F_GHRSAL& evenement);
// One that is paid is only shown. False when nothing is to be stored. `lu` is what is stored of it.
// `pas` is then -1 or 1 when the user goes on to the event before or after, else 0; `hasVoisin`
// answers whether there is one.
bool editEvenement(SalarieMontre& montre, const F_GHRSAL& lu, F_GHRSAL& evenement,
                   const std::function<bool(int pas)>& hasVoisin, int& pas);

// The lines that his events gave since the last recording, by what they feed.
void showValorisations(SalarieMontre& montre);

} // namespace ravo
