// Hours beyond the contract that somebody entered as such, with the day on which they were worked.
// They are worked as any others: their premiums and their limits are those of that day and week.
#pragma once

#include "core/datamodel/records/F_GHRSAL.h"

#include <span>
#include <vector>

namespace ravo {

class DonneesDePaie;

// Whether somebody entered these hours as extra ones. Those that a run made have no day of their
// own.
bool estSaisieEnPlus(DonneesDePaie& donnees, const F_GHRSAL& evenement);
// Whether the hours that were typed or clocked for one of its days, among these events, hold them.
bool estDansLeTravailNote(DonneesDePaie& donnees, std::span<const F_GHRSAL> evenements,
                          const F_GHRSAL& enPlus);
// Of these events, those of one day that are worked beside what is known of it.
std::vector<F_GHRSAL> heuresEnPlusDatees(DonneesDePaie& donnees,
                                         std::span<const F_GHRSAL> evenements);

} // namespace ravo
