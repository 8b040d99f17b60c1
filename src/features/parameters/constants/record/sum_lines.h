// The screens that edit the lines of a sum, one at a time, from the line of that rank on.
#pragma once

#include "core/payroll/constants/constant_definition.h"

namespace ravo {

void editLignesDeRubriques(std::vector<F_CST_RUBRIQUE>& lignes, std::size_t rang,
                           PeriodeConstante periode, bool consultation);
void editLignesDeCumuls(std::vector<F_CST_CUMUL>& lignes, std::size_t rang,
                        PeriodeConstante periode, bool consultation);

void declareSumLineSamples();

} // namespace ravo
