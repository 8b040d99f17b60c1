#include "core/payroll/events/hours_beyond_planning.h"

#include "core/datamodel/records/F_CST_RUBRIQUE.h"
#include "core/datamodel/tables/categories.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/item_numbers.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/constants/predefined_value.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/employees/working_time.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/hourly_stays.h"
#include "core/payroll/events/late_hours.h"
#include "core/payroll/events/overtime_rules.h"
#include "core/payroll/events/settled_overtime.h"
#include "core/payroll/events/suspended_days.h"
#include "core/payroll/events/unpaid_hours.h"
#include "core/payroll/events/work_left_out.h"
#include "core/payroll/events/worked_shifts.h"
#include "core/runtime/amounts.h"
#include "core/runtime/calendar.h"

#include <QScopedValueRollback>
#include <algorithm>
#include <ranges>

namespace ravo {

namespace {

struct AuDelaDuPlanning {
    HeuresParJour siennes; // of the weeks that the payslip pays
    HeuresParJour enRetard;
};

// Paid by the hour, but those of his contract, whatever he worked.
bool aLesHeuresDeSonContrat(ContexteEvaluation& contexte)
{
    const F_CUMSAL* periode = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::HeuresPeriode);
    return !estPayeDeSesSeulesHeures(*contexte.donnees, *contexte.fiche) &&
           !(periode && periode->VB_.ElementCum.isTyped()) && !prendSesPointages(contexte);
}

// Its hours are settled by the contract of then: see heuresDAnciensContrats().
bool etaitUnAncienSejourALHeure(ContexteEvaluation& contexte, Periode semaine)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    return fiche.FP_Salaire_.Type != TypeSalaire::Horaire &&
           isBefore(semaine.fin, fiche.FP_Societe_.DateDEmbauche) && aEteALHeure(contexte, semaine);
}

AuDelaDuPlanning auDelaDuPlanning(ContexteEvaluation& contexte,
                                  HeuresAuDela HeuresNonPayees::*lesquelles)
{
    const Periode jours = joursDuBulletin(contexte);
    const bool isByTheHour = contexte.fiche->FP_Salaire_.Type == TypeSalaire::Horaire;
    // What is learnt once his departure is closed waits for a further payslip, with its overtime.
    if (departDejaPaye(*contexte.fiche) || (isByTheHour && !aLesHeuresDeSonContrat(contexte)) ||
        jours.debut == 0 ||
        !aDesEvenements(contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                        PremierJour))
        return {};
    const ParametresHeuresSup groupe = parametresHeuresSup(*contexte.donnees, *contexte.fiche);
    const std::vector<Periode> corrigees = periodesCorrigees(contexte, groupe);
    const bool isFurther = jours.fin < jours.debut; // another payslip has paid its days
    Periode semaines =
        periodeDesHeuresSup(*contexte.fiche, groupe, isFurther ? contexte.finPeriode : jours.fin);
    // Overtime may have been settled up to a later day, or wait since an earlier one.
    if (const DayNumber lundi = premierLundiARegler(contexte);
        !isFurther && estParSemaine(*contexte.fiche, groupe, lundi)) {
        // No payslip settled those of a suspended contract.
        const DayNumber suspendu =
            JoursSuspendus(*contexte.fiche).premier({semaines.debut, addDays(lundi, -1)});
        semaines.debut = suspendu != 0 ? DonneLundiDeLaSemaine(suspendu) : lundi;
    }
    if (corrigees.empty() &&
        !aDesEvenements(contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                        std::min(semaines.debut, DonneLundiDeLaSemaine(jours.debut))))
        return {};
    const QScopedValueRollback known(contexte.evaluees, {});
    const auto count = [&](HeuresParJour& heures, Periode semaines, PostesConnus connus, int sens) {
        const HeuresNonPayees toutes = heuresNonPayees(contexte, groupe, semaines, connus);
        for (const auto& [semaine, siennes] : (toutes.*lesquelles).semaines)
            heures[dernierJourTravaille(contexte, semaine)] += sens * siennes;
    };
    AuDelaDuPlanning heures;
    count(heures.siennes, semaines, PostesConnus::Aujourdhui, 1);
    // The last payslip of a departure that is put off, or taken back, has settled its week.
    const DayNumber annule = isFurther ? DayNumber(0) : departAnnule(*contexte.fiche);
    if (isFurther || (annule >= semaines.debut && annule < jours.debut))
        count(heures.siennes, semaines, PostesConnus::QuandPayes, -1);
    for (const Periode& semaine : corrigees) {
        if (semaine.fin >= semaines.debut || etaitUnAncienSejourALHeure(contexte, semaine))
            continue;
        count(heures.enRetard, semaine, PostesConnus::Aujourdhui, 1);
        count(heures.enRetard, semaine, PostesConnus::QuandPayes, -1);
    }
    return heures;
}

} // namespace

double heuresAuDelaDuPlanning(ContexteEvaluation& contexte)
{
    double heures = 0;
    for (const double semaine : std::views::values(semainesAuDelaDuPlanning(contexte, Jours::Tous)))
        heures += semaine;
    return ArrondiDecimales(2, heures);
}

namespace {

// Nothing when the payslip has them by itself.
std::optional<double> heuresTapeesAuDela(ContexteEvaluation& contexte)
{
    const F_RUB* auDela = contexte.donnees->rubrique(Rubrique::AuDelaDuPlanning);
    if (!auDela)
        return std::nullopt;
    const LigneBulletin ligne(*contexte.bulletin, *auDela);
    return ligne.operande(Element::Nombre).isEntered()
               ? std::optional(ligne.valeur(Element::Nombre))
               : std::nullopt;
}

// On the lines of absences.
double heuresRetenuesDuBulletin(ContexteEvaluation& contexte)
{
    double heures = 0;
    for (const F_CST_RUBRIQUE& each : contexte.donnees->rubriquesSommees("ABS_RETENU")) {
        if (const F_RUB* absence = contexte.donnees->rubrique(each.CRB_CodeRubrique))
            heures += LigneBulletin(*contexte.bulletin, *absence).valeur(Element::Nombre);
    }
    return heures;
}

} // namespace

double heuresRattrapees(ContexteEvaluation& contexte)
{
    if (const auto tapees = heuresTapeesAuDela(contexte))
        return std::clamp(heuresRetenuesDuBulletin(contexte), 0.0, std::max(0.0, *tapees));
    if (contexte.fiche->FP_Salaire_.Type == TypeSalaire::Horaire)
        return 0;
    const auto [siennes, enRetard] = auDelaDuPlanning(contexte, &HeuresNonPayees::rattrapees);
    double heures = 0;
    for (const HeuresParJour* semaines : {&siennes, &enRetard}) {
        for (const double semaine : std::views::values(*semaines))
            heures += semaine;
    }
    return ArrondiDecimales(2, heures);
}

HeuresParJour semainesAuDelaDuPlanning(ContexteEvaluation& contexte, Jours jours)
{
    auto [siennes, enRetard] = auDelaDuPlanning(contexte, &HeuresNonPayees::auDelaDuPlanning);
    if (jours == Jours::DejaPayes) // the week that the payslip begins with may have some too
        siennes.erase(siennes.lower_bound(joursDuBulletin(contexte).debut), siennes.end());
    enRetard.merge(siennes);
    for (const auto& [jour, anciennes] : heuresDAnciensContrats(contexte))
        enRetard[jour] += anciennes;
    return enRetard;
}

} // namespace ravo
