// The tree in which the user picks a field of the report generator's dictionary.
#pragma once

#include "payroll/selection/field_dictionary.h"

namespace ravo {

// Null when he chose none. It opens on the last field chosen. `ligne` is the type of a list.
const F_CRT* GA_ChoisitChamp(int source = SourceGA::Salaries, int ligne = 0);

} // namespace ravo
