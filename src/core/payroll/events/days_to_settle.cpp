#include "core/payroll/events/days_to_settle.h"

#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/payroll_data.h"
#include "core/payroll/events/day_table.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/worked_shifts.h"
#include "core/runtime/calendar.h"
#include "core/runtime/time_units.h"

namespace ravo {

bool aDesJoursDeTravail(ContexteEvaluation& contexte, const Periode& jours)
{
    return daysBetween(jours.debut, jours.fin) + 1 >= DaysInAWeek ||
           HeuresPrevues(contexte, jours).somme(jours, HeuresPrevues::CommeLesAutresJours) != 0 ||
           !postesTravailles(contexte, jours).empty() ||
           prochainJourTravaille(contexte, jours.debut) <= jours.fin;
}

namespace {

// What closed payslips paid of a last day on which only his night ended is no work: those that
// knew of his departure have left it out. But a whole month has its whole salary.
bool rendSonDernierJour(ContexteEvaluation& contexte)
{
    const DayNumber depart = contexte.fiche->FP_Societe_.DateDepart;
    if (depart == 0 || depart == DonneFinDeMois(depart) ||
        !HeuresPrevues(contexte, {depart, depart}).finitSaNuit(depart))
        return false;
    const std::optional<Periode> connu = sejourConnu(*contexte.fiche);
    return connu && connu->fin > depart;
}

JoursARegler reglesPar(ContexteEvaluation& contexte, DayNumber debut, const JoursDeTravail& test)
{
    const auto historique = contexte.donnees->file<F_HAFF>();
    if (!rendSonDernierJour(contexte))
        return joursARegler(historique, *contexte.fiche, debut, test);
    F_RENSSAL fiche = *contexte.fiche;
    fiche.FP_Societe_.DateDepart = addDays(fiche.FP_Societe_.DateDepart, -1);
    return joursARegler(historique, fiche, debut, test);
}

} // namespace

JoursARegler joursARegler(ContexteEvaluation& contexte, DayNumber debutDuBulletin)
{
    return reglesPar(contexte, debutDuBulletin,
                     [&](const Periode& jours) { return aDesJoursDeTravail(contexte, jours); });
}

JoursARegler tousLesJoursARegler(ContexteEvaluation& contexte)
{
    return reglesPar(contexte, contexte.debutPeriode, [](const Periode&) { return true; });
}

F_RENSSAL avecLeSejourConnu(const ContexteEvaluation& contexte)
{
    F_RENSSAL fiche = *contexte.fiche;
    if (const std::optional<Periode> connu = sejourConnu(fiche)) {
        fiche.FP_Societe_.DateDEmbauche = connu->debut;
        fiche.FP_Societe_.DateDepart = connu->fin == DateSansFin ? 0 : connu->fin;
    }
    return fiche;
}

} // namespace ravo
