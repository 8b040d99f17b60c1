#include "core/payroll/calculation/taken_back_by_hand.h"

#include "core/payroll/calculation/days_taken_back.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/constants/payslip_line.h"

#include <algorithm>
#include <cmath>

namespace ravo {
namespace {

constexpr double negligible = 0.01;

// What its gains below 0 that can only be typed take, each for itself.
std::vector<double> reprisesSaisies(ContexteEvaluation& contexte, ValeurCumul bulletins)
{
    const bool closed = bulletins == ValeurCumul::Mois;
    std::vector<double> reprises;
    for (const F_RUB* rubrique : contexte.donnees->rubriquesActives()) {
        // Arrears below 0 are those of a salary that was corrected.
        const bool isArrears = rubrique->RU_Rubrique == Rubrique::RappelDeSalaire &&
                               contexte.fiche->FP_SalaireRevuDepuis != 0;
        if (rubrique->RU_type != RubriqueBrut || !rubrique->RU_gain || isArrears ||
            rubrique->RU_Formule != FormuleMontant ||
            operandeDeRubrique(*rubrique, Element::MontantSalarial).isCode())
            continue;
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        if (!ligne || !(closed || ligne.estActive()))
            continue;
        const double montant = closed ? ligne.totaux(Element::MontantSalarial)->mois
                                      : ligne.valeur(Element::MontantSalarial).get();
        if (montant < 0)
            reprises.push_back(-montant);
    }
    return reprises;
}

bool paieMoinsQueSonSalaire(ContexteEvaluation& contexte, ValeurCumul bulletins)
{
    const bool closed = bulletins == ValeurCumul::Mois;
    // Hours that are typed lower what the salary is. An absence that is learnt now may do so too.
    const F_CUMSAL* heures = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::HeuresPeriode);
    const bool areTyped = heures && heures->VB_.ElementCum.isTyped();
    if (!closed && areTyped &&
        CALCCST_LitValeurCumul(contexte, Cumul::HeuresPeriode) <
            valueOrZero(contexte, "HORAIRE") - negligible)
        return true;
    const F_CST* salaire = contexte.donnees->constanteDuCumul(Cumul::SalairePeriode);
    const double du = CALCCST_LitValeurCumul(contexte, Cumul::SalairePeriode, bulletins);
    return salaire &&
           std::ranges::any_of(contexte.donnees->rubriquesActives(), [&](const F_RUB* rubrique) {
               const LigneBulletin ligne(*contexte.bulletin, *rubrique);
               const Operand& usuel = operandeDeRubrique(*rubrique, Element::MontantSalarial);
               if (rubrique->RU_type != RubriqueBrut || !rubrique->RU_gain || !ligne ||
                   !(closed || ligne.estActive()) || !usuel.isCode() ||
                   usuel.code() != salaire->CT_Code)
                   return false;
               const double montant = closed ? ligne.totaux(Element::MontantSalarial)->mois
                                             : ligne.valeur(Element::MontantSalarial).get();
               return montant < (closed ? std::max(du, 0.0) : du) - negligible;
           });
}

} // namespace

bool reprendDuSalaire(ContexteEvaluation& contexte, const std::vector<Periode>& jours,
                      ValeurCumul bulletins)
{
    // Of closed ones, the days themselves tell which departure they knew.
    if (bulletins == ValeurCumul::Mois && suitSonDepart(contexte))
        return false;
    constexpr double nearly = 0.05; // by calendar days, or by those that he works
    if (paieMoinsQueSonSalaire(contexte, bulletins))
        return true;
    const std::vector<double> reprises = reprisesSaisies(contexte, bulletins);
    if (reprises.empty())
        return false;
    const double salaire = payeEnTrop(contexte, sansSesAbsences(contexte, jours)).salaire;
    return std::ranges::any_of(
        reprises, [=](double reprise) { return std::abs(reprise - salaire) <= nearly * salaire; });
}

} // namespace ravo
