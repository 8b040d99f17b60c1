#include "core/payroll/calculation/departure_remarks.h"

#include "core/payroll/constants/evaluator.h"
#include "core/payroll/entry/answers.h"
#include "core/runtime/amounts.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"

namespace ravo {

namespace {

// Nothing when the company's plan has no such constant.
std::optional<double> valueOf(ContexteEvaluation& contexte, const QString& code)
{
    if (!contexte.donnees->BSEL_D_LitConstante(code))
        return std::nullopt;
    return CALCCST_CalculUneConstante(contexte, Operand::ofCode(code));
}

} // namespace

QStringList remarquesDuDepart(FileOwner& fichiers, DayNumber finDePeriode)
{
    ContexteEvaluation contexte(fichiers);
    const auto& presence = contexte.fiche->FP_Societe_;
    if (presence.DateDepart == 0 || isBefore(finDePeriode, presence.DateDepart))
        return {};
    QStringList remarks;
    if (const std::optional<F_RUB> rubrique = rubriqueDesCongesManquante(fichiers))
        remarks << programText(u"CAL42").arg(rubrique->RU_Intitule.text());

    const std::optional<double> balance = valueOf(contexte, "CP_SOLDE");
    const std::optional<double> paid = valueOf(contexte, "CP_TAPES");
    constexpr int decimals = 2;
    if (const double left = ArrondiDecimales(decimals, balance.value_or(0) - paid.value_or(0));
        balance && paid && left < 0)
        remarks << programText(u"CAL43").arg(formatAmount(-left, decimals));

    if (presence.MotifDepart.isBlank() && valueOf(contexte, "FC_NATURE") == 1)
        remarks << programText(u"CAL44");
    return remarks;
}

} // namespace ravo
