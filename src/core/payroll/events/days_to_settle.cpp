#include "core/payroll/events/days_to_settle.h"

#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/worked_shifts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"

#include <algorithm>

namespace ravo {

bool aDesJoursDeTravail(ContexteEvaluation& contexte, const Periode& jours)
{
    return daysBetween(jours.debut, jours.fin) + 1 >= DaysInAWeek ||
           HeuresPrevues(contexte, jours).somme(jours, HeuresPrevues::CommeLesAutresJours) != 0 ||
           !postesTravailles(contexte, jours).empty() ||
           prochainJourTravaille(contexte, jours.debut) <= jours.fin;
}

JoursARegler joursARegler(ContexteEvaluation& contexte, DayNumber debutDuBulletin)
{
    return joursARegler(contexte.donnees->file<F_HAFF>(), *contexte.fiche, debutDuBulletin,
                        [&](const Periode& jours) { return aDesJoursDeTravail(contexte, jours); });
}

bool reprendDuSalaire(ContexteEvaluation& contexte, ValeurCumul bulletins)
{
    DonneesDePaie& donnees = *contexte.donnees;
    const F_CST* salaire = donnees.constanteDuCumul(Cumul::SalairePeriode);
    const bool closed = bulletins == ValeurCumul::Mois;
    // Hours that are typed lower what the salary is.
    constexpr double negligible = 0.01;
    if (!closed && CALCCST_LitValeurCumul(contexte, Cumul::HeuresPeriode) <
                       valueOrZero(contexte, "HORAIRE") - negligible)
        return true;
    const double du = CALCCST_LitValeurCumul(contexte, Cumul::SalairePeriode, bulletins);
    return std::ranges::any_of(donnees.rubriquesActives(), [&](const F_RUB* rubrique) {
        const LigneBulletin ligne(*contexte.bulletin, *rubrique);
        if (rubrique->RU_type != RubriqueBrut || !rubrique->RU_gain || !ligne ||
            !(closed || ligne.estActive()))
            return false;
        const double montant = closed ? ligne.totaux(Element::MontantSalarial)->mois
                                      : ligne.valeur(Element::MontantSalarial).get();
        const Operand& usuel = operandeDeRubrique(*rubrique, Element::MontantSalarial);
        if (!usuel.isCode())
            return rubrique->RU_Formule == FormuleMontant && montant < 0;
        return salaire && usuel.code() == salaire->CT_Code &&
               montant < std::max(du, 0.0) - negligible;
    });
}

} // namespace ravo
