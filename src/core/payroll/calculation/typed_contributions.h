// What is typed on a contribution, or given by a model in place of its item, concerns one payslip.
// Those that follow regularise the year as if the calculation had given that payslip its own
// figures.
#pragma once

#include "core/datamodel/records/F_COTSAL.h"
#include "core/payroll/constants/formulas.h"

namespace ravo {

class FileOwner;
class SalarieEnPaie;
struct ContexteEvaluation;
struct F_RUB;

// Of the payslip that is about to be closed, which is calculated once more without what was typed.
void noteEcartsTapes(FileOwner& fichiers, SalarieEnPaie& salarie);

bool concerneEcartTape(const ContexteEvaluation& contexte, const F_RUB& rubrique, Element element);

// What the year's closed payslips gave the element beyond what the calculation would have. Asked
// hundreds of times for a payslip, and nearly always 0.
inline double ecartTape(const ContexteEvaluation& contexte, const F_COTSAL& ligne,
                        const F_RUB& rubrique, Element element)
{
    const double ecart = ligne.CB_Rub_.AssietteMens;
    return ecart != 0 && concerneEcartTape(contexte, rubrique, element) ? ecart : 0;
}

} // namespace ravo
