#include "core/payroll/calculation/absences_of_even_pay.h"

#include "core/payroll/constants/evaluator.h"
#include "core/payroll/events/changed_contract.h"
#include "core/payroll/events/counted_absence.h"
#include "core/payroll/events/planned_hours.h"
#include "core/payroll/events/uneven_year.h"
#include "core/runtime/calendar.h"

#include <algorithm>

namespace ravo {

double heuresDUnMoisEntier(ContexteEvaluation& contexte, DayNumber jour)
{
    return std::max(contratConvenu(contexte, jour).heures, heuresDuMois(contexte, jour));
}

double partRepriseDesAbsences(ContexteEvaluation& contexte, const std::vector<Periode>& jours,
                              const Periode& mois,
                              const std::map<DayNumber, AbsenceDuJour>& absences)
{
    const double duContrat = contratConvenu(contexte, mois.fin).heures;
    if (absences.empty() || duContrat <= 0 || !aUneAnneeDecoupee(contexte, mois.debut))
        return 0;
    const auto& presence = contexte.fiche->FP_Societe_;
    const double duMois = heuresDUnMoisEntier(contexte, mois.fin);
    const HeuresPrevues prevues(contexte, mois);
    double siennes = 0, reste = 0, part = 0;
    bool isAway = false; // the days off between two days of it are part of an absence
    for (const DayNumber jour : joursDe(mois)) {
        const auto absence = absences.find(jour);
        const double heures = absence == absences.end() ? 0 : absence->second.heures;
        const double prevu = prevues.selonLePlanning(jour, HeuresPrevues::CommeLesAutresJours);
        if (prevu > 0)
            isAway = heures > prevu - NegligibleAbsence;
        if (std::ranges::any_of(jours, [=](const Periode& each) { return contient(each, jour); }))
            continue;
        const double duJour = partDesJoursDeSemaine({jour, jour});
        const bool isEmployed = jour >= presence.DateDEmbauche &&
                                (presence.DateDepart == 0 || jour <= presence.DateDepart);
        siennes += isEmployed ? heures : 0;
        reste += isEmployed ? duJour : 0;
        part += !isEmployed && isAway ? duJour - heures / duMois : 0;
    }
    return part + std::min(siennes / duContrat, reste) - siennes / duMois;
}

} // namespace ravo
