#include "core/payroll/events/event_split.h"

#include "core/datamodel/company/company.h"
#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/events/open_days.h"
#include "core/datamodel/helpers/date_texts.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/taken_over_months.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/event_valuation.h"
#include "core/payroll/events/events_taken.h"
#include "core/payroll/events/weighted_hours.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/amounts.h"

#include <QScopedValueRollback>

namespace ravo {

namespace {

bool hasDaysAfter(ContexteEvaluation& contexte, const F_GHRSAL& evenement, DayNumber fin)
{
    const F_GHR* nature = contexte.donnees->nature(evenement.NE_CodeNature);
    return nature && nature->NE_TypeNombre == TypeNature::Absences && !isCancelled(evenement) &&
           !isGenerated(evenement) && !hasFixedValue(evenement) && evenement.EV_PeriodeDebut != 0 &&
           evenement.EV_PeriodeDebut <= fin && evenement.EV_PeriodeFin > fin;
}

// One that counts after its end was learnt late, or put off by the user.
bool isPutOff(const F_GHRSAL& evenement)
{
    return evenement.EV_DateValidite > evenement.EV_PeriodeFin;
}

bool isAbsenceOver(ContexteEvaluation& contexte, const F_GHRSAL& evenement, DayNumber fin)
{
    return hasDaysAfter(contexte, evenement, fin) && !isPutOff(evenement);
}

bool runsPast(ContexteEvaluation& contexte, const F_GHRSAL& evenement, DayNumber fin)
{
    const F_GHR* nature = contexte.donnees->nature(evenement.NE_CodeNature);
    return isAbsenceOver(contexte, evenement, fin) &&
           premierJourOuvert(nature, *contexte.fiche) <= fin;
}

// Of those that were planned, the ones that he didn't work.
double hoursLost(ContexteEvaluation& contexte, const F_GHRSAL& evenement)
{
    constexpr int unweighted = 0;
    const QScopedValueRollback seen(contexte.evenements.evenement, &evenement);
    return CALCCST_HeuresEvenement(contexte, unweighted);
}

double plannedHours(ContexteEvaluation& contexte, const F_GHRSAL& evenement)
{
    const QScopedValueRollback seen(contexte.evenements.evenement, &evenement);
    return heuresPrevuesDeLEvenement(contexte);
}

Periode periodeDe(const F_GHRSAL& evenement)
{
    return {evenement.EV_PeriodeDebut, evenement.EV_PeriodeFin};
}

double halvesWorked(const F_GHRSAL& evenement)
{
    return (evenement.EV_ApresMidi + evenement.EV_Matin) / 2.0;
}

// What the days of one event have of the number of another, which has those days or some of them.
double shareOf(ContexteEvaluation& contexte, const F_GHRSAL& premier, const F_GHRSAL& entier)
{
    const double number = entier.CT_Nombre.value();
    // Leave is typed as a count of days, with or without the holidays of the calendar.
    const auto byCalendar = [&](FonctionDate kind) {
        return [&contexte, kind](Periode p) { return CALCCST_CompteJours(contexte, kind, p); };
    };
    const auto without = [](std::vector<JourSemaine> off) {
        return [off](Periode p) {
            int days = daysBetween(p.debut, p.fin) + 1;
            for (const JourSemaine jour : off)
                days -= TFSSDates::NombreJoursDeLaSemaine(jour, p.debut, p.fin);
            return days;
        };
    };
    const std::function<int(Periode)> counts[] = {byCalendar(FonctionDate::JoursOuvrables),
                                                  byCalendar(FonctionDate::JoursOuvres),
                                                  without({Dimanche}), without({Samedi, Dimanche})};
    for (const auto& count : counts) {
        if (count(periodeDe(entier)) - halvesWorked(entier) == number)
            return count(periodeDe(premier)) - halvesWorked(premier);
    }
    if (const Absence absence(contexte, entier); absence.laisseLesFetes())
        return ArrondiDecimales(contexte.decimales.nombre, absence.nombreEntre(periodeDe(premier)));
    if (ArrondiDecimales(2, hoursLost(contexte, entier)) == number)
        return ArrondiDecimales(contexte.decimales.nombre, hoursLost(contexte, premier));
    // Whoever works some hours of each day has clocked those of the months that are over alone.
    const double hours = plannedHours(contexte, entier);
    const double share =
        hours != 0 ? plannedHours(contexte, premier) / hours
                   : double(daysBetween(premier.EV_PeriodeDebut, premier.EV_PeriodeFin) + 1) /
                         (daysBetween(entier.EV_PeriodeDebut, entier.EV_PeriodeFin) + 1);
    return ArrondiDecimales(contexte.decimales.nombre, number * share);
}

// A number for each day, or one that is worked out, is the same for both.
bool hasTotal(DonneesDePaie& donnees, const F_GHRSAL& evenement)
{
    const F_GHR* nature = donnees.nature(evenement.NE_CodeNature);
    return !evenement.CT_Nombre.isCode() && evenement.CT_Nombre.value() != 0 && nature &&
           !nature->NE_NombreParJour;
}

Operand withNumber(const Operand& nombre, double value)
{
    constexpr int noiseDecimals = 6;
    return Operand::ofValue(ArrondiDecimales(noiseDecimals, value), nombre.flags | NombrePartage);
}

void shareNumber(ContexteEvaluation& contexte, F_GHRSAL& premier, F_GHRSAL& suite,
                 const F_GHRSAL& entier)
{
    if (!hasTotal(*contexte.donnees, entier))
        return;
    const Operand& nombre = entier.CT_Nombre;
    const double first = shareOf(contexte, premier, entier);
    premier.CT_Nombre = withNumber(nombre, first);
    suite.CT_Nombre = withNumber(nombre, nombre.value() - first);
}

void toValueAgain(ContexteEvaluation& contexte, F_GHRSAL& evenement)
{
    const F_GHR* nature = contexte.donnees->nature(evenement.NE_CodeNature);
    evenement.EV_DateValidite = validiteDuJour(nature, *contexte.fiche, evenement.EV_PeriodeFin);
    evenement.EV_FlagsControl.set(EtatEvenement::Valorise, false);
    evenement.EV_Valeur = 0;
}

// Nobody paid the days on which his contract was suspended: hours of absence take nothing of them,
// and count on no payslip. Leave is paid all the same.
bool estSuspendue(ContexteEvaluation& contexte, const F_GHRSAL& evenement)
{
    const F_GHR* nature = contexte.donnees->nature(evenement.NE_CodeNature);
    return nature && compteEnHeures(*contexte.donnees, *nature) &&
           std::ranges::any_of(joursSuspendus(*contexte.fiche), [&](const Periode& suspendus) {
               return contient(suspendus, evenement.EV_PeriodeDebut) &&
                      contient(suspendus, evenement.EV_PeriodeFin);
           });
}

// Answers what comes after that day.
F_GHRSAL cut(ContexteEvaluation& contexte, const F_GHRSAL& entier, DayNumber fin)
{
    F_GHRSAL premier = entier, suite = entier;
    premier.EV_PeriodeFin = fin;
    premier.EV_HeureFin = 0;
    premier.EV_Matin = 0;
    premier.EV_FinArretDeTravail = 0;
    premier.EV_JoursIndemnisesArret = 0;
    suite.EV_PeriodeDebut = addDays(fin, 1);
    suite.EV_HeureDebut = 0;
    suite.EV_ApresMidi = 0;
    shareNumber(contexte, premier, suite, entier);

    toValueAgain(contexte, premier);
    toValueAgain(contexte, suite);
    if (isPutOff(entier))
        premier.EV_DateValidite = suite.EV_DateValidite = entier.EV_DateValidite;
    for (F_GHRSAL* partie : {&premier, &suite}) {
        if (estSuspendue(contexte, *partie))
            partie->EV_DateValidite = partie->EV_PeriodeFin;
    }
    suite.EV_FlagsControl.set(EtatEvenement::Suite);
    reecritEvenement(contexte, premier);
    suite.NoEnreg = 0;
    suite.IdGHrSal = 0;
    suite.EV_DateCreation = 0;
    createEvenement(contexte, suite);
    return suite;
}

F_GHRSAL joined(DonneesDePaie& donnees, F_GHRSAL premier, const F_GHRSAL& suite)
{
    if (hasTotal(donnees, premier))
        premier.CT_Nombre =
            withNumber(premier.CT_Nombre, premier.CT_Nombre.value() + suite.CT_Nombre.value());
    premier.EV_Valeur += suite.EV_Valeur;
    premier.EV_PeriodeFin = suite.EV_PeriodeFin;
    premier.EV_HeureFin = suite.EV_HeureFin;
    premier.EV_Matin = suite.EV_Matin;
    premier.EV_DateValidite = suite.EV_DateValidite;
    premier.EV_FinArretDeTravail = suite.EV_FinArretDeTravail;
    premier.EV_JoursIndemnisesArret = suite.EV_JoursIndemnisesArret;
    return premier;
}

// Two parts of an absence that was cut on a day which is no longer the last of the payslip.
void join(ContexteEvaluation& contexte, F_GHRSAL& premier, const F_GHRSAL& suite)
{
    premier = joined(*contexte.donnees, premier, suite);
    // All of it again: its number is the one that was typed.
    if (!premier.EV_FlagsControl.test(EtatEvenement::Suite))
        premier.CT_Nombre.flags &= Byte(~NombrePartage);
    toValueAgain(contexte, premier);
    deleteEvenement(contexte, suite);
    reecritEvenement(contexte, premier);
}

// What gives days back may end with an absence that goes on.
bool hasNumberLike(const F_GHRSAL& suite, const F_GHRSAL& premier)
{
    const Operand &ofSuite = suite.CT_Nombre, &ofPremier = premier.CT_Nombre;
    return ofSuite.isCode() == ofPremier.isCode() &&
           (ofSuite.isCode() || ofSuite.value() * ofPremier.value() >= 0);
}

// Whether one goes on with the other.
bool follows(const F_GHRSAL& suite, const F_GHRSAL& premier)
{
    return suite.EV_FlagsControl.test(EtatEvenement::Suite) && hasNumberLike(suite, premier) &&
           suite.NE_CodeNature == premier.NE_CodeNature &&
           suite.EV_TypeDeLaFicheDOrigine == premier.EV_TypeDeLaFicheDOrigine &&
           suite.EV_NumeroDeLaFicheDOrigine == premier.EV_NumeroDeLaFicheDOrigine &&
           addDays(premier.EV_PeriodeFin, 1) == suite.EV_PeriodeDebut;
}

bool isOpen(ContexteEvaluation& contexte, const F_GHRSAL& evenement)
{
    const F_GHR* nature = contexte.donnees->nature(evenement.NE_CodeNature);
    return nature && !isCancelled(evenement) &&
           evenement.EV_DateValidite >= premierJourOuvert(nature, *contexte.fiche);
}

bool joinParts(ContexteEvaluation& contexte, std::vector<F_GHRSAL>& evenements, DayNumber fin)
{
    const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
    const auto isSequel = [&](const F_GHRSAL& e) {
        const DayNumber veille = addDays(e.EV_PeriodeDebut, -1);
        return e.EV_FlagsControl.test(EtatEvenement::Suite) && veille != fin && veille != depart;
    };
    bool some = false;
    // Later parts first: each then joins the whole of what follows it.
    for (auto suite = evenements.end(); suite != evenements.begin();) {
        --suite;
        if (!isSequel(*suite) || !isOpen(contexte, *suite))
            continue;
        const auto premier = std::ranges::find_if(evenements, [&](const F_GHRSAL& e) {
            return follows(*suite, e) && isOpen(contexte, e);
        });
        if (premier == evenements.end())
            continue;
        join(contexte, *premier, *suite);
        suite = evenements.erase(suite);
        some = true;
    }
    return some;
}

// Answers whether it has changed.
bool laisseLesJoursSuspendus(ContexteEvaluation& contexte, F_GHRSAL& evenement)
{
    const F_GHR* nature = contexte.donnees->nature(evenement.NE_CodeNature);
    if (!nature || !compteEnHeures(*contexte.donnees, *nature))
        return false;
    bool some = false;
    for (const Periode& suspendus : joursSuspendus(*contexte.fiche)) {
        for (const DayNumber veille : {addDays(suspendus.debut, -1), suspendus.fin}) {
            if (!hasDaysAfter(contexte, evenement, veille))
                continue;
            evenement = cut(contexte, evenement, veille);
            some = true;
        }
    }
    if (!isOpen(contexte, evenement) || !estSuspendue(contexte, evenement))
        return some;
    toValueAgain(contexte, evenement);
    evenement.EV_DateValidite = evenement.EV_PeriodeFin;
    reecritEvenement(contexte, evenement);
    return true;
}

} // namespace

bool decoupeLesAbsences(ContexteEvaluation& contexte, std::vector<F_GHRSAL> evenements)
{
    const DayNumber fin = contexte.fiche->FP_Salaire_.FinPeriodePaie;
    if (fin == 0)
        return false;
    bool some = joinParts(contexte, evenements, fin);
    const DayNumber mois = SocieteCourante->DonnePAI().DonneMoisDePaie().debut;
    for (F_GHRSAL& evenement : evenements) {
        if (evenement.EV_PeriodeDebut < mois && isOpen(contexte, evenement)) {
            const DayNumber ailleurs = addDays(premierJourRegleIci(*contexte.fiche), -1);
            if (isAbsenceOver(contexte, evenement, ailleurs)) {
                evenement = cut(contexte, evenement, ailleurs);
                some = true;
            }
            some |= laisseLesJoursSuspendus(contexte, evenement);
        }
        // One of a month that is paid, learnt late, ends with the contract too.
        const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
        if (depart != 0 && depart < fin && isOpen(contexte, evenement) &&
            hasDaysAfter(contexte, evenement, depart)) {
            cut(contexte, evenement, depart);
            some = true;
            continue;
        }
        if (!runsPast(contexte, evenement, fin))
            continue;
        cut(contexte, evenement, fin);
        some = true;
    }
    return some;
}

std::vector<PartiesDAbsence> rassembleLesParties(std::vector<F_GHRSAL> evenements)
{
    std::ranges::stable_sort(evenements, {},
                             [](const F_GHRSAL& e) { return e.EV_PeriodeDebut.get(); });
    std::vector<PartiesDAbsence> absences;
    for (const F_GHRSAL& evenement : evenements) {
        const auto sienne = std::ranges::find_if(absences, [&](const PartiesDAbsence& parties) {
            return follows(evenement, parties.back());
        });
        if (sienne != absences.end())
            sienne->push_back(evenement);
        else
            absences.push_back({evenement});
    }
    return absences;
}

PartiesDAbsence partiesOuvertes(ContexteEvaluation& contexte, const F_GHRSAL& partie)
{
    const F_GHR* nature = contexte.donnees->nature(partie.NE_CodeNature);
    std::vector<F_GHRSAL> ouverts =
        evenementsValides(contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                          premierJourOuvert(nature, *contexte.fiche));
    std::erase_if(ouverts, [&](const F_GHRSAL& e) { return !isOpen(contexte, e); });
    for (const PartiesDAbsence& parties : rassembleLesParties(ouverts)) {
        if (std::ranges::any_of(parties,
                                [&](const F_GHRSAL& e) { return e.IdGHrSal == partie.IdGHrSal; }))
            return parties;
    }
    return {partie};
}

F_GHRSAL absenceEntiere(DonneesDePaie& donnees, const PartiesDAbsence& parties)
{
    F_GHRSAL entiere = parties.front();
    for (std::size_t rang = 1; rang < parties.size(); ++rang)
        entiere = joined(donnees, entiere, parties[rang]);
    return entiere;
}

Periode joursComptes(ContexteEvaluation& contexte, const F_GHRSAL& conge)
{
    Periode jours = periodeDe(conge);
    if (!conge.CT_Nombre.isCode())
        return jours;
    if (conge.EV_FlagsControl.test(EtatEvenement::Suite))
        jours.debut = std::min(prochainJourTravaille(contexte, jours.debut), jours.fin);
    if (jours.fin != contexte.fiche->FP_Salaire_.FinPeriodePaie)
        return jours;
    const DayNumber lendemain = addDays(jours.fin, 1);
    const std::vector<F_GHRSAL> suivants =
        evenementsDeLaPeriode(contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie,
                              {lendemain, lendemain});
    if (std::ranges::any_of(suivants, [&](const F_GHRSAL& e) { return follows(e, conge); })) {
        const DayNumber veille = addDays(jourDeReprise(contexte, conge), -1);
        const bool sunday = JourDeLaSemaine(veille) == Dimanche; // which no leave counts
        jours.fin = std::max(jours.fin, sunday ? addDays(veille, -1) : veille);
    }
    return jours;
}

PartiesDAbsence partiesDAvant(ContexteEvaluation& contexte, const F_GHRSAL& partie)
{
    PartiesDAbsence avant;
    F_GHRSAL premiere = partie;
    while (premiere.EV_FlagsControl.test(EtatEvenement::Suite)) {
        const DayNumber veille = addDays(premiere.EV_PeriodeDebut, -1);
        const std::vector<F_GHRSAL> finies = evenementsFinissant(
            contexte.donnees->file<F_GHRSAL>(), contexte.salarie->SA_No_Salarie, {veille, veille});
        const auto sienne = std::ranges::find_if(
            finies, [&](const F_GHRSAL& e) { return !isCancelled(e) && follows(premiere, e); });
        if (sienne == finies.end())
            break;
        premiere = *sienne;
        avant.insert(avant.begin(), premiere);
    }
    return avant;
}

Periode joursDejaPayes(ContexteEvaluation& contexte, const F_GHRSAL& partie)
{
    const PartiesDAbsence payees =
        partiesDAvant(contexte, partiesOuvertes(contexte, partie).front());
    return payees.empty() ? Periode()
                          : Periode{payees.front().EV_PeriodeDebut, payees.back().EV_PeriodeFin};
}

void prendLesHeuresDeSesDates(ContexteEvaluation& contexte, F_GHRSAL& absence)
{
    const F_GHR* nature = contexte.donnees->nature(absence.NE_CodeNature);
    const Operand& nombre = absence.CT_Nombre;
    const bool given = nombre.isCode() || (nombre.value() != 0 && !(nombre.flags & NombrePartage));
    if (given || !nature || !prendLesHeuresPrevues(*contexte.donnees, *nature) ||
        absence.EV_PeriodeDebut == 0 || absence.EV_PeriodeFin < absence.EV_PeriodeDebut)
        return;
    // As an illness has them: they follow his week, and his contract, until they are paid.
    if (!nature->NE_NombreParJour && contexte.donnees->BSEL_D_LitConstante(HeuresDesDates)) {
        absence.CT_Nombre = Operand::ofCode(QString(HeuresDesDates), nombre.flags);
        return;
    }
    const double prevues = ArrondiDecimales(2, hoursLost(contexte, absence));
    const int jours = nature->NE_NombreParJour
                          ? daysBetween(absence.EV_PeriodeDebut, absence.EV_PeriodeFin) + 1
                          : 1;
    absence.CT_Nombre = withNumber(nombre, prevues / jours);
}

void partageSelonLesDates(ContexteEvaluation& contexte, const F_GHRSAL& avant, F_GHRSAL& apres)
{
    const auto days = [](const F_GHRSAL& e) {
        return std::tuple(e.EV_PeriodeDebut.get(), e.EV_PeriodeFin.get(), e.EV_HeureDebut.get(),
                          e.EV_HeureFin.get(), e.EV_ApresMidi, e.EV_Matin);
    };
    const bool shared =
        (avant.CT_Nombre.flags & NombrePartage) && hasTotal(*contexte.donnees, avant);
    const Operand part = !shared || days(apres) == days(avant)
                             ? avant.CT_Nombre
                             : withNumber(avant.CT_Nombre, shareOf(contexte, apres, avant));
    const auto is = [&](const Operand& nombre) {
        return !apres.CT_Nombre.isCode() && apres.CT_Nombre.value() == nombre.value();
    };
    if (shared && (is(avant.CT_Nombre) || is(part)))
        apres.CT_Nombre = part;
    else
        apres.CT_Nombre.flags &= Byte(~NombrePartage);
}

} // namespace ravo
