#include "core/payroll/events/holiday_overtime.h"

#include "core/payroll/constants/evaluator.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/employees/salary_values.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/known_absences.h"
#include "core/payroll/events/period_hours.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/stopped_holidays.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/calendar.h"

#include <algorithm>
#include <ranges>

namespace ravo {
namespace {

double heuresDites(ContexteEvaluation& contexte, Events travail, DayNumber jour)
{
    double heures = 0;
    for (const F_GHRSAL& e : travail)
        heures += e.EV_PeriodeDebut == jour && countsAsWork(contexte, e) ? valeurEvenement(e) : 0;
    return heures;
}

// An absence takes a public holiday as any other day.
bool estAbsentLe(ContexteEvaluation& contexte, DayNumber jour)
{
    const Periode jours{jour, jour};
    return std::ranges::any_of(
        std::views::values(absencesParJour(
            contexte, evenementsConnus(contexte, jours, PostesConnus::Aujourdhui), jours)),
        [](const AbsenceDuJour& absence) { return absence.heures > 0; });
}

} // namespace

double heuresSupDesFeries(ContexteEvaluation& contexte, Periode periode, Events travail,
                          double faites, double seuil)
{
    if (contexte.fiche->FP_Salaire_.Type == TypeSalaire::Horaire)
        return 0;
    HeuresPrevues prevues(contexte, periode);
    if (heuresDUnSeulPlanning(prevues, periode))
        return 0; // neither has so many
    chomeLesFeriesArretes(contexte, prevues, travail);
    double feriees = 0;
    for (const DayNumber jour : joursDe(periode)) {
        const double chomees = heuresDuFeriePaye(*contexte.fiche, prevues, jour);
        if (chomees > 0 && !estAbsentLe(contexte, jour))
            feriees += std::max(0.0, chomees - heuresDites(contexte, travail, jour));
    }
    if (feriees == 0)
        return 0;
    // What he worked beyond his planning is overtime by itself.
    const double commePrevu = std::min(faites, prevues.somme(periode));
    return std::max(0.0, commePrevu + feriees - seuil) - std::max(0.0, commePrevu - seuil);
}

} // namespace ravo
