// What the screens say of costs that can't be saved.
#pragma once

#include "core/payroll/training/cost_lines.h"

namespace ravo {

// Names the line that has to be put right. False when there is one.
bool acceptCouts(const LignesDeCout& lignes, bool avecCadre = false);

} // namespace ravo
