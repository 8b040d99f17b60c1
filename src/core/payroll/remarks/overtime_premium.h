// What the overtime of a week is paid beyond its hours.
#pragma once

#include "core/payroll/constants/law_figures.h"

namespace ravo {

struct ContexteEvaluation;

// The parts of an hour's price: the first hours of a week have one of their own. Those of the law,
// unless others are given.
struct MajorationHeuresSup {
    double premieres = Loi::majorationAuPremierTaux;
    double suivantes = Loi::majorationEnsuite;

    // For so many hours of one week, in hours at their usual price.
    double pour(double heures) const;
};

// Those of the company's plan, as its agreement may have others.
MajorationHeuresSup majorationHeuresSup(ContexteEvaluation& contexte);

} // namespace ravo
