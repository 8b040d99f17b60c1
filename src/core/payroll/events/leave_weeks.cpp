#include "core/datamodel/employee/paid_days.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/employees/employee_dates.h"
#include "core/payroll/events/planned_hours.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"

#include <algorithm>
#include <cmath>

namespace ravo {

DayNumber debutAnneeConges(const ContexteEvaluation& contexte, DayNumber jour)
{
    return debutAnneeConges(contexte.donnees->moisClotureConges(*contexte.fiche), jour);
}

DayNumber debutAnneeConges(int cloture, DayNumber jour)
{
    const CalendarDate date = DateDepuisJour(jour);
    const int annee = date.mois > cloture ? date.annee : date.annee - 1;
    return addDays(DonneFinDeMois(JourDepuisDate(1, cloture, annee)), 1);
}

Periode joursDeConges(const ContexteEvaluation& contexte, DayNumber jour)
{
    const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
    const DayNumber fin = depart != 0 ? std::min(jour, depart) : jour;
    return {std::max(debutDuContrat(*contexte.fiche), debutAnneeConges(contexte, fin)), fin};
}

namespace {

// The days before his contract may have had the planning of a former one.
double heuresDuPlan(const HeuresPrevues& prevues, DayNumber debutContrat, DayNumber jour)
{
    return jour < debutContrat ? prevues.selonLePlanDu(debutContrat, jour)
                               : prevues(jour, HeuresPrevues::CommeLesAutresJours);
}

// By the calendar, with the days off that go before and after. A Sunday and four days of another
// week are no week, whatever part of the hours of theirs they have.
double semainesEntre(const HeuresPrevues& prevues, DayNumber debutContrat, Periode jours)
{
    const auto isOff = [&](DayNumber jour) {
        return heuresDuPlan(prevues, debutContrat, jour) == 0;
    };
    const DayNumber lundi = DonneLundiDeLaSemaine(jours.debut);
    const DayNumber dimanche = DonneDimancheDeLaSemaine(jours.fin);
    while (jours.debut > lundi && isOff(addDays(jours.debut, -1)))
        jours.debut = addDays(jours.debut, -1);
    while (jours.fin < dimanche && isOff(addDays(jours.fin, 1)))
        jours.fin = addDays(jours.fin, 1);
    return (daysBetween(jours.debut, jours.fin) + 1.0) / DaysInAWeek;
}

} // namespace

double heuresDeLaSemaine(const HeuresPrevues& prevues, DayNumber debutContrat, DayNumber jour)
{
    const DayNumber lundi = DonneLundiDeLaSemaine(jour);
    double heures = 0;
    for (const DayNumber sien : joursDe({lundi, addDays(lundi, DaysInAWeek - 1)}))
        heures += heuresDuPlan(prevues, debutContrat, sien);
    return heures;
}

namespace {

double semainesDe(const HeuresPrevues& prevues, DayNumber contrat, Periode jours)
{
    double semaines = 0;
    for (DayNumber lundi = DonneLundiDeLaSemaine(jours.debut); lundi <= jours.fin;
         lundi = addDays(lundi, DaysInAWeek)) {
        const Periode semaine{lundi, addDays(lundi, DaysInAWeek - 1)};
        const Periode sienne{std::max(jours.debut, semaine.debut),
                             std::min(jours.fin, semaine.fin)};
        const double heures = heuresDeLaSemaine(prevues, contrat, lundi);
        semaines += heures != 0 ? prevues.somme(sienne, HeuresPrevues::CommeLesAutresJours) / heures
                                : (daysBetween(sienne.debut, sienne.fin) + 1.0) / DaysInAWeek;
    }
    constexpr double rounding = 1e-6;
    const double auCalendrier = semainesEntre(prevues, contrat, jours);
    return std::floor(semaines + rounding) > std::floor(auCalendrier + rounding) ? auCalendrier
                                                                                 : semaines;
}

} // namespace

double semainesDeConges(ContexteEvaluation& contexte, DayNumber jour, SemainesDe lesquelles)
{
    const DayNumber contrat = debutDuContrat(*contexte.fiche);
    const auto [deLAnnee, fin] = joursDeConges(contexte, jour);
    const DayNumber debut = lesquelles == SemainesDe::SonContrat ? contrat : deLAnnee;
    if (fin < debut)
        return 0;
    const HeuresPrevues prevues(contexte, {DonneLundiDeLaSemaine(debut),
                                           addDays(DonneLundiDeLaSemaine(fin), DaysInAWeek - 1)});
    double semaines = 0;
    for (const Periode& jours : sansLesJoursSuspendus(*contexte.fiche, {debut, fin}))
        semaines += semainesDe(prevues, contrat, jours);
    return semaines;
}

} // namespace ravo
