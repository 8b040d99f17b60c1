#include "core/payroll/calculation/paid_absences.h"

#include "core/payroll/calculation/days_taken_back.h"
#include "core/payroll/calculation/monthly_items_back.h"
#include "core/payroll/constants/calculated_payslip.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/payroll/constants/event_records.h"
#include "core/payroll/constants/paid_history.h"
#include "core/payroll/constants/payslip_line.h"
#include "core/payroll/events/computed_events.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/hourly_days.h"
#include "core/payroll/events/hourly_pay.h"
#include "core/payroll/events/hourly_stays.h"
#include "core/payroll/events/planned_hours.h"

namespace ravo {

namespace {

// Those that closed payslips had from that day on, with what gives them back: no payslip takes a
// later one any more.
std::map<DayNumber, AbsenceDuJour> absencesPayeesDepuis(ContexteEvaluation& contexte,
                                                        DayNumber premier, const Periode& jours,
                                                        PostesConnus connus)
{
    return sansSonDepart(contexte, jours, [&] {
        std::vector<F_GHRSAL> evenements = evenementsConnus(contexte, jours, connus);
        std::erase_if(evenements, [&](const F_GHRSAL& e) {
            return estUneAbsence(*contexte.donnees, e) &&
                   (e.EV_DateValidite < premier ||
                    (valeurEvenement(e) > 0 && !isPaidEvent(contexte, e)));
        });
        return absencesParJour(contexte, evenements, jours, connus);
    });
}

// The payslip of that month paid the hours of his clock, which had none of an absence: its lines
// took nothing for those that were known.
bool laissaitSesAbsences(ContexteEvaluation& contexte, Periode mois)
{
    HistoriqueDePaie paie;
    lisLaPaieALHeure(contexte, paie, mois);
    return !paie.bulletins().empty() && !ontSonHoraire(contexte, paie, mois);
}

} // namespace

std::map<DayNumber, AbsenceDuJour> absencesDe(ContexteEvaluation& contexte, const Periode& jours,
                                              PostesConnus connus)
{
    return absencesPayeesDepuis(contexte, 0, jours, connus);
}

std::map<DayNumber, AbsenceDuJour> absencesGardees(ContexteEvaluation& contexte,
                                                   const Periode& jours)
{
    auto absences = absencesDe(contexte, jours, PostesConnus::QuandPayes);
    if (absences.empty())
        return absences;
    const auto now = absencesDe(contexte, jours, PostesConnus::Aujourdhui);
    for (auto& [jour, absence] : absences) {
        const auto known = now.find(jour);
        absence.heures = known == now.end() ? 0 : std::min(absence.heures, known->second.heures);
    }
    return absences;
}

double heuresSurLesLignes(ContexteEvaluation& contexte, Periode mois)
{
    const HeuresPrevues prevues(contexte, mois);
    const DayNumber premier =
        laissaitSesAbsences(contexte, mois) ? addDays(mois.fin, 1) : DayNumber(0);
    double heures = 0;
    for (const auto& [jour, absence] :
         absencesPayeesDepuis(contexte, premier, mois, PostesConnus::QuandPayes)) {
        const double siennes = prevues.selonLePlanning(jour, HeuresPrevues::CommeLesAutresJours);
        heures += absence.heures + (siennes - absence.heures) * absence.conge;
    }
    F_CUMSAL* total = CSAL_X_Lire_Cum_sal(*contexte.cumuls, Cumul::HeuresPeriode);
    if (!total || !suitSonDepart(contexte))
        return heures;
    const F_CUMSAL avant = *total;
    total->VB_.ElementCum = operandeRepris(0);
    CSAL_X_Ecr_Cum_Sal(*contexte.cumuls, *total);
    heures += absencesPayees(contexte, mois);
    CSAL_X_Ecr_Cum_Sal(*contexte.cumuls, avant);
    return heures;
}

} // namespace ravo
