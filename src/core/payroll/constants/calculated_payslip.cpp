#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/constant_rules.h"

namespace ravo {

std::optional<double> valueOf(ContexteEvaluation& contexte, const QString& code)
{
    if (!contexte.donnees->BSEL_D_LitConstante(code))
        return std::nullopt;
    return CALCCST_CalculUneConstante(contexte, Operand::ofCode(code));
}

double valueOrZero(ContexteEvaluation& contexte, const QString& code)
{
    return valueOf(contexte, code).value_or(0);
}

int numeroDuCumul(const ContexteEvaluation& contexte, const QString& code)
{
    const F_CST* cumul = contexte.donnees->BSEL_D_LitConstante(code);
    return cumul && cumul->CT_TypeCst == ConstanteCumul ? int(cumul->CT_Operande1) : 0;
}

const F_CUMSAL* cumulNomme(const ContexteEvaluation& contexte, const QString& code)
{
    const int numero = numeroDuCumul(contexte, code);
    return numero == 0 ? nullptr : CSAL_X_Lire_Cum_sal(*contexte.cumuls, numero);
}

} // namespace ravo
