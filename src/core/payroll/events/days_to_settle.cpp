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

JoursARegler joursARegler(ContexteEvaluation& contexte, DayNumber debutDuBulletin)
{
    return joursARegler(contexte.donnees->file<F_HAFF>(), *contexte.fiche, debutDuBulletin,
                        [&](const Periode& jours) { return aDesJoursDeTravail(contexte, jours); });
}

} // namespace ravo
