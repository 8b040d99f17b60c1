#include "core/payroll/calculation/yearly_days.h"

#include "core/datamodel/tables/categories.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/kept_values.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/employees/working_time.h"

namespace ravo {

namespace {

constexpr double anneeDeForfait = 218;

double joursDuForfait(ContexteEvaluation& contexte, const F_RENSSAL& fiche)
{
    const auto& duree = fiche.FP_DadsCRC_;
    if (!estAuForfait(fiche) || duree.DureeU.text() == "H")
        return anneeDeForfait;
    const double jours = CALCCST_CalculUneConstante(contexte, duree.DureeNombre);
    return jours > 0 ? std::min(jours, anneeDeForfait) : anneeDeForfait;
}

// They may change within its days.
double joursDuBulletinAuForfait(ContexteEvaluation& contexte)
{
    const Periode bulletin = joursDuBulletin(contexte);
    if (!estAuForfait(*contexte.fiche) || bulletin.debut == 0 || bulletin.debut >= bulletin.fin)
        return joursDuForfait(contexte);
    const auto compute = [&] {
        return std::optional(moyenneSelonSesHistoriques(
            contexte, bulletin,
            EnsembleHistoriques().set(TypeHistorique::Salaire).set(TypeHistorique::DADSU),
            [&](const F_RENSSAL& alors, const ValeursSalaire&) {
                return joursDuForfait(contexte, alors);
            }));
    };
    return contexte.garderResultats() ? contexte.donnees->cache.value("days of a year", compute)
                                      : *compute();
}

} // namespace

double joursDuForfait(ContexteEvaluation& contexte)
{
    return joursDuForfait(contexte, *contexte.fiche);
}

double partDuForfait(ContexteEvaluation& contexte)
{
    const double jours = joursDuBulletinAuForfait(contexte);
    constexpr double rounding = 0.001;
    if (jours > anneeDeForfait - rounding)
        return 1;
    const double contrat = CALCCST_LitValeurCumul(contexte, Cumul::HoraireContrat);
    const double legales = CALCCST_CalculUneConstante(contexte, Operand::ofCode(u"H_LEGALES"));
    return jours / anneeDeForfait * (contrat > 0 && legales > 0 ? legales / contrat : 1);
}

double heuresDuTempsPlein(ContexteEvaluation& contexte)
{
    return partDuForfait(contexte) != 1
               ? CALCCST_CalculUneConstante(contexte, Operand::ofCode(u"H_LEGALES"))
               : heuresDuTempsPlein(contexte,
                                    CALCCST_LitValeurCumul(contexte, Cumul::HoraireContrat));
}

} // namespace ravo
