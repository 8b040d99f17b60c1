// The tree in which the user picks a field of the report generator's dictionary.
#pragma once

#include "core/payroll/selection/field_dictionary.h"

#include <set>

namespace ravo {

// Null when he chose none. It opens on the last field chosen. `ligne` is the type of a list. The
// fields already `utilises` have a tick.
const F_CRT* GA_ChoisitChamp(int source = SourceGA::Salaries, int ligne = 0,
                             std::set<const F_CRT*> utilises = {});

} // namespace ravo
