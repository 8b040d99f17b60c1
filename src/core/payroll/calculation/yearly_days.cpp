#include "core/payroll/calculation/yearly_days.h"

#include "core/datamodel/tables/categories.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"

namespace ravo {

namespace {

constexpr double anneeDeForfait = 218;

} // namespace

double joursDuForfait(ContexteEvaluation& contexte)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    const auto& duree = fiche.FP_DadsCRC_;
    if (!estAuForfait(fiche) || duree.DureeU.text() == "H")
        return anneeDeForfait;
    const double jours = CALCCST_CalculUneConstante(contexte, duree.DureeNombre);
    return jours > 0 ? std::min(jours, anneeDeForfait) : anneeDeForfait;
}

double partDuForfait(ContexteEvaluation& contexte)
{
    const double jours = joursDuForfait(contexte);
    if (jours == anneeDeForfait)
        return 1;
    const double contrat = CALCCST_LitValeurCumul(contexte, Cumul::HoraireContrat);
    const double legales = CALCCST_CalculUneConstante(contexte, Operand::ofCode(u"H_LEGALES"));
    return jours / anneeDeForfait * (contrat > 0 && legales > 0 ? legales / contrat : 1);
}

} // namespace ravo
