// Absences of days that were paid though they are beside his contract, as the payslips of these
// days had them.
#pragma once

#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/constants/evaluator.h"
#include "core/payroll/events/hours_by_day.h"
#include "core/payroll/events/known_absences.h"
#include "core/payroll/events/worked_shifts.h"

#include <QScopedValueRollback>

#include <algorithm>
#include <map>

namespace ravo {

// What `compte` answers as if he had still been employed on these days.
template <typename Compte>
auto sansSonDepart(ContexteEvaluation& contexte, const Periode& jours, const Compte& compte)
{
    F_RENSSAL present = *contexte.fiche;
    auto& presence = present.FP_Societe_;
    presence.DateDEmbauche = std::min(presence.DateDEmbauche.get(), jours.debut);
    presence.DateDepart = 0;
    const QScopedValueRollback employed(contexte.fiche, &present);
    return compte();
}

std::map<DayNumber, AbsenceDuJour> absencesDe(ContexteEvaluation& contexte, const Periode& jours,
                                              PostesConnus connus);
// What they had withheld when these days were paid, and that nobody gives back now.
std::map<DayNumber, AbsenceDuJour> absencesGardees(ContexteEvaluation& contexte,
                                                   const Periode& jours);

// What lines of absences and leave take of that closed month, by the hour: those of its own
// payslip, and of the open one, once its total is that of the days that go back.
double heuresSurLesLignes(ContexteEvaluation& contexte, Periode mois);

} // namespace ravo
