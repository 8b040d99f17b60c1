#include "core/payroll/remarks/overtime_premium.h"

#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/evaluator.h"

#include <algorithm>

namespace ravo {

double MajorationHeuresSup::pour(double heures) const
{
    const double auPremierTaux = std::min(heures, Loi::heuresAuPremierTaux);
    return auPremierTaux * premieres + (heures - auPremierTaux) * suivantes;
}

MajorationHeuresSup majorationHeuresSup(ContexteEvaluation& contexte)
{
    const MajorationHeuresSup legale;
    const auto duPlan = [&](const char* taux, double sinon) {
        const auto valeur = valueOf(contexte, taux);
        return valeur ? *valeur / 100 - 1 : sinon;
    };
    return {duPlan("TX_HS25", legale.premieres), duPlan("TX_HS50", legale.suivantes)};
}

} // namespace ravo
