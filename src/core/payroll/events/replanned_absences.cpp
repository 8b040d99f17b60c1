#include "core/payroll/events/replanned_absences.h"

#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/events/absence_prices.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/event_entry.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/stoppage_entry.h"
#include "core/payroll/events/stored_weeks.h"
#include "core/payroll/events/told_absence.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <cmath>
#include <set>

namespace ravo {

namespace {

// Of a leave, its days; of hours, what they cost.
double valeurSelon(ContexteEvaluation& contexte, const F_GHRSAL& absence, PostesConnus connus)
{
    const auto planning = planningConnu(contexte, connus);
    const QScopedValueRollback known(contexte.evaluees, {});
    const F_GHR& nature = *contexte.donnees->nature(absence.NE_CodeNature);
    const double nombre = valeurPour(contexte, absence, absence.CT_Nombre);
    const bool isWithheld =
        estUneAbsence(*contexte.donnees, absence) && compteEnHeures(*contexte.donnees, nature);
    return isWithheld ? nombre * prixDeLHeure(contexte, absence.EV_PeriodeDebut) : nombre;
}

// Whether a closed payslip has counted it. One of days off alone had no hours.
bool estComptee(ContexteEvaluation& contexte, const F_GHRSAL& absence)
{
    const F_GHR* nature = contexte.donnees->nature(absence.NE_CodeNature);
    return valeurEvenement(absence) == 0 ? isFrozen(absence, nature, *contexte.fiche)
                                         : estPaye(contexte, absence);
}

// What goes on has the rest of its days.
bool continueIci(ContexteEvaluation& contexte, const F_GHRSAL& absence)
{
    const DayNumber lendemain = addDays(absence.EV_PeriodeFin, 1);
    const F_GHR* nature = contexte.donnees->nature(absence.NE_CodeNature);
    return estUnConge(*contexte.donnees, *nature) &&
           std::ranges::any_of(evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(),
                                                     contexte.salarie->SA_No_Salarie,
                                                     {lendemain, lendemain}),
                               [&](const F_GHRSAL& suite) {
                                   return suite.NE_CodeNature == absence.NE_CodeNature &&
                                          suite.EV_FlagsControl.test(EtatEvenement::Suite) &&
                                          !isFrozen(suite, nature, *contexte.fiche);
                               });
}

// What it cost on its payslip. That of a leave counted the days off after it, whose planning nobody
// can tell any more.
double valeurPayee(ContexteEvaluation& contexte, const F_GHRSAL& absence)
{
    const F_GHR* nature = contexte.donnees->nature(absence.NE_CodeNature);
    return estUnConge(*contexte.donnees, *nature) && absence.CT_Nombre.isCode()
               ? valeurEvenement(absence)
               : valeurSelon(contexte, absence, PostesConnus::QuandPayes);
}

// What was given back since, or corrected, is left as it is. So are the hours that somebody typed
// for a stoppage.
bool vautAutreChose(ContexteEvaluation& contexte, const F_GHRSAL& absence,
                    const std::vector<F_GHRSAL>& evenements)
{
    constexpr double negligible = 0.01;
    DonneesDePaie& donnees = *contexte.donnees;
    if (valeurEvenement(absence) < 0 ||
        !(estUneAbsence(donnees, absence) || estPayeeCommeTravail(donnees, absence)) ||
        (!absence.CT_Nombre.isCode() && vientDUnArret(donnees, absence)) ||
        !estComptee(contexte, absence) || estDUnArretAnnule(donnees, absence))
        return false;
    const bool isCorrected = std::ranges::any_of(evenements, [&](const F_GHRSAL& autre) {
        return autre.NE_CodeNature == absence.NE_CodeNature && valeurEvenement(autre) < 0 &&
               sharesADay(autre, absence) &&
               (!estUneCorrection(autre) || autre.EV_NumeroDeLaFicheDOrigine == absence.IdGHrSal);
    });
    return !isCorrected && !continueIci(contexte, absence) &&
           std::abs(valeurSelon(contexte, absence, PostesConnus::Aujourdhui) -
                    valeurPayee(contexte, absence)) > negligible;
}

bool redit(ContexteEvaluation& contexte, const F_GHRSAL& payee)
{
    F_GHRSAL redite = copieAValoriser(contexte, payee);
    redite.EV_NumeroDeLaFicheDOrigine = payee.IdGHrSal;
    F_GHRSAL rendue = redite;
    rendue.CT_Nombre = Operand::ofValue(-valeurEvenement(payee), Operand::Entered);
    return (valeurEvenement(payee) == 0 || createEvenement(contexte, rendue)) &&
           createEvenement(contexte, redite);
}

std::vector<F_GHRSAL> absencesReplanifiees(ContexteEvaluation& contexte)
{
    const F_RENSSAL& fiche = *contexte.fiche;
    const DayNumber cloture = fiche.FP_Salaire_.DateDeCloture;
    Periode replanifies = joursReplanifies(contexte);
    // The arrears of another contract pay what comes with it, but count no days of leave.
    const bool aUnRappel = replanifies.debut == 0;
    if (aUnRappel)
        replanifies = joursReplanifies(contexte, Replanifies::Tous);
    if (replanifies.debut == 0 && !aUneSemaineDiteApresLaCloture(contexte))
        return {};
    // The hours of a whole month make the price of each, and a leave before it has its first days
    // off. Who leaves in that month is given back those after his departure.
    const Periode jours = replanifies.debut == 0
                              ? Periode{addDays(cloture, 1), cloture}
                              : Periode{DonneDebutDeMois(replanifies.debut), replanifies.fin};
    const DayNumber depart = fiche.FP_Societe_.DateDepart;
    const bool estParti = depart != 0 && depart <= DonneFinDeMois(jours.debut);
    std::vector<F_GHRSAL> absences =
        evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                              {addDays(jours.debut, -DaysInAWeek), jours.fin});
    std::erase_if(absences, [&](const F_GHRSAL& e) {
        const F_GHR* nature = contexte.donnees->nature(e.NE_CodeNature);
        const bool isLeave = nature && estUnConge(*contexte.donnees, *nature);
        return (aUnRappel && replanifies.debut != 0 && !isLeave) ||
               (e.EV_PeriodeFin < jours.debut && (estParti || !isLeave));
    });
    return absences;
}

} // namespace

bool peutAvoirDesAbsencesReplanifiees(ContexteEvaluation& contexte)
{
    return !absencesReplanifiees(contexte).empty();
}

bool reditLesAbsencesReplanifiees(ContexteEvaluation& contexte)
{
    const std::vector<F_GHRSAL> evenements = absencesReplanifiees(contexte);
    std::set<int> arrets;
    for (const F_GHRSAL& absence : evenements) {
        if (!vautAutreChose(contexte, absence, evenements))
            continue;
        const auto arret = arretDe(*contexte.donnees, absence);
        if (arret && !arrets.insert(arret->IdArretDeTravail).second)
            continue;
        if (!(arret ? recompteArret(contexte, *arret) : redit(contexte, absence)))
            return false;
    }
    return true;
}

} // namespace ravo
