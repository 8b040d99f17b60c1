#include "core/payroll/constants/seizable_part.h"

#include "core/payroll/constants/constant_definition.h"
#include "core/payroll/constants/evaluator.h"
#include "core/runtime/amounts.h"

namespace ravo {

namespace {

// 0 in a company whose plan has no such constant.
double valueOf(ContexteEvaluation& contexte, QStringView code)
{
    return contexte.donnees->BSEL_D_LitConstante(code.toString())
               ? CALCCST_CalculUneConstante(contexte, Operand::ofCode(code))
               : 0;
}

} // namespace

// Each part of the pay has its rate in the scale, whose thresholds rise with his dependants.
std::optional<double> partSaisissable(ContexteEvaluation& contexte)
{
    const F_CST* constante = contexte.donnees->BSEL_D_LitConstante("SAISIE_TX");
    if (!constante || constante->CT_TypeCst != ConstanteBareme)
        return std::nullopt;
    const double salaire = valueOf(contexte, u"SAISIE_BAS");
    const double releve = valueOf(contexte, u"SAISIE_PLU");
    const std::vector<LigneBareme> bareme = readDetail(*constante).bareme;
    double part = 0, debut = 0;
    for (const LigneBareme& tranche : bareme) {
        const double fin = &tranche == &bareme.back()
                               ? salaire
                               : CALCCST_CalculUneConstante(contexte, tranche.seuil) + releve;
        const double taux = CALCCST_CalculUneConstante(contexte, tranche.valeur);
        part += std::max(0.0, std::min(fin, salaire) - debut) * taux / 100;
        debut = fin;
    }
    return ArrondiDecimales(contexte.decimales.montant, part);
}

} // namespace ravo
