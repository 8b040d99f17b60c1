#include "core/payroll/calculation/replanned_absences.h"

#include "core/payroll/calculation/closed_stoppages.h"
#include "core/payroll/calculation/kept_salary.h"
#include "core/payroll/calculation/planned_premiums.h"
#include "core/payroll/calculation/salary_kept_before.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/events/absence_prices.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/days_given_back.h"
#include "core/payroll/events/event_entry.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/planned_overtime.h"
#include "core/payroll/events/stoppage_entry.h"
#include "core/payroll/events/stored_weeks.h"
#include "core/payroll/events/told_absence.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <cmath>
#include <ranges>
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
    if (!estUneAbsence(*contexte.donnees, absence) || !compteEnHeures(*contexte.donnees, nature))
        return nombre;
    const double heuresSup = heuresSupDeLAbsence(contexte, absence, joursComptes(absence));
    return (nombre - heuresSup) * prixDeLHeure(contexte, absence.EV_PeriodeDebut);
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

double majorationsSelon(ContexteEvaluation& contexte, const F_GHRSAL& absence, PostesConnus connus)
{
    const auto planning = planningConnu(contexte, connus);
    const QScopedValueRollback known(contexte.evaluees, {});
    return majorationsPrevues(contexte, joursComptes(absence));
}

// What that payslip kept of the salary of its stoppages is what the law asks for, or all of it,
// with the premiums of their days. Somebody typed any other amount, and knows what it has.
bool aGardeLesMajorations(ContexteEvaluation& contexte, const BulletinPaye& paye, double garde)
{
    constexpr double roundings = 0.01;
    std::vector<F_GHRSAL> siens = arretsDejaPayes(contexte);
    std::erase_if(siens,
                  [&](const F_GHRSAL& e) { return !contient(joursDe(paye), e.EV_DateValidite); });
    if (salaireMaintenu(*contexte.donnees, {&paye, 1}) == Maintenu::EnEntier) {
        double entier = salairePerdu(*contexte.donnees, {&paye, 1});
        for (const F_GHRSAL& e : siens)
            entier += isGivenBack(e) ? 0 : majorationsSelon(contexte, e, PostesConnus::QuandPayes);
        return garde >= entier * (1 - roundings);
    }
    const auto planning = planningConnu(contexte, PostesConnus::QuandPayes);
    const QScopedValueRollback known(contexte.evaluees, {});
    double du = 0;
    for (const double duJour : std::views::values(maintienParJour(contexte, paye, siens)))
        du += duJour;
    return garde <= du * (1 + roundings);
}

// A stoppage alone loses its premiums, unless its payslip kept the salary.
bool estPayeeAvecSesMajorations(ContexteEvaluation& contexte, const F_GHRSAL& absence)
{
    DonneesDePaie& donnees = *contexte.donnees;
    const F_GHR& nature = *donnees.nature(absence.NE_CodeNature);
    if (estUnConge(donnees, nature))
        return true;
    const F_RUB* maintien = rubriqueDuMaintien(donnees);
    if (!maintien || nature.NE_ArretsDeTravail == 0)
        return false;
    constexpr double aCent = 0.01;
    HistoriqueDePaie paie;
    paie.readEarlier(*contexte.salarie, {DonneDebutDeMois(absence.EV_DateValidite),
                                         DonneFinDeMois(absence.EV_DateValidite)});
    return std::ranges::any_of(paie.bulletins(), [&](const BulletinPaye& paye) {
        const double garde =
            montantPaye({&paye, 1}, maintien->RU_Rubrique, Element::MontantSalarial);
        // One that counted them again has the difference alone.
        const bool compteDeNouveau = std::abs(salairePerdu(donnees, {&paye, 1})) < aCent;
        return garde != 0 && (compteDeNouveau || aGardeLesMajorations(contexte, paye, garde));
    });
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
    if (isCorrected || continueIci(contexte, absence))
        return false;
    return std::abs(valeurSelon(contexte, absence, PostesConnus::Aujourdhui) -
                    valeurPayee(contexte, absence)) > negligible ||
           (estPayeeAvecSesMajorations(contexte, absence) &&
            std::abs(majorationsSelon(contexte, absence, PostesConnus::Aujourdhui) -
                     majorationsSelon(contexte, absence, PostesConnus::QuandPayes)) > negligible);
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
