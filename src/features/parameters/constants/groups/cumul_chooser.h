// The screen in which the user moves cumul constants into one set, or into one of two. It is modal,
// and changes the caller's sets only when the user confirms, which the routines answer.
#pragma once

#include "core/payroll/constants/cumul_numbers.h"

namespace ravo {

class EnsembleMarques;

// Bits of `options`: they hide the cumuls whose flag byte has bit 3, or bit 4.
enum OptionCumuls { SansCumulsBit3 = 1, SansCumulsBit4 = 2 };

// `moins` is null for a single set.
bool CUMCST_ModifieEnsembles(EnsembleCumuls& plus, EnsembleCumuls* moins = nullptr,
                             int options = 0);

// The same on sets of F_CST record numbers.
bool CUMCST_ChoisitConstantesCumul(EnsembleMarques& plus, EnsembleMarques* moins = nullptr,
                                   int options = 0);
void CUMCST_MarqueEnsembles(EnsembleMarques& marques, const EnsembleCumuls& ensemble);
EnsembleCumuls CUMCST_EnsemblesDesMarques(const EnsembleMarques& marques);

void registerCumulChooser();

} // namespace ravo
