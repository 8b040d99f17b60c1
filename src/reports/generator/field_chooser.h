// The tree in which the user picks a field of the report generator's dictionary.
#pragma once

#include "payroll/selection/field_dictionary.h"

namespace ravo {

// Null when he chose none. It opens on the last field chosen. The fields of payslips are for the
// lists that have a line for each.
const F_CRT* GA_ChoisitChamp(int source = SourceGA::Salaries, bool avecBulletins = false);

} // namespace ravo
