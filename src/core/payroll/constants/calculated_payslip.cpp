#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/constant_rules.h"

namespace ravo {

std::optional<double> valueOf(ContexteEvaluation& contexte, const QString& code)
{
    if (!contexte.donnees->BSEL_D_LitConstante(code))
        return std::nullopt;
    return CALCCST_CalculUneConstante(contexte, Operand::ofCode(code));
}

const F_CUMSAL* cumulNomme(const ContexteEvaluation& contexte, const QString& code)
{
    const F_CST* cumul = contexte.donnees->BSEL_D_LitConstante(code);
    return cumul && cumul->CT_TypeCst == ConstanteCumul
               ? CSAL_X_Lire_Cum_sal(*contexte.cumuls, cumul->CT_Operande1)
               : nullptr;
}

} // namespace ravo
