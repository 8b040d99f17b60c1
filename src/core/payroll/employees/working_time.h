// Part time is less than a full time: that of the law, or of an agreement that has fewer hours, as
// five teams that take turns have 33.6 a week (article L3123-1). An establishment says what all of
// its people have, and the record of an employee whether his own hours are a full time.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/histories/histories.h"

#include <functional>

namespace ravo {

struct ContexteEvaluation;
struct F_RENSSAL;

// Whether a contract of so many hours a month is part time, or was when he had it.
bool estATempsPartiel(ContexteEvaluation& contexte, double heures);
// The same of who works as `alors` says.
bool estATempsPartiel(ContexteEvaluation& contexte, const F_RENSSAL& alors, double heures);

// The hours of a full time, of which a contract of so many is all or a part.
double heuresDuTempsPlein(ContexteEvaluation& contexte, double heures);
// What part of a full time he had on these days on average, as far as his history tells.
double partDuTempsPlein(ContexteEvaluation& contexte, Periode jours);
// The same of anything that his record and the histories of these kinds have.
double moyenneSelonSesHistoriques(
    ContexteEvaluation& contexte, Periode jours, EnsembleHistoriques types,
    const std::function<double(const F_RENSSAL& alors, const ValeursSalaire& valeurs)>& valeur);

// Full or part time, as these hours of his contract make it. Other kinds of work stay.
void proposeExerciceDuTravail(ContexteEvaluation& contexte, F_RENSSAL& fiche, double heures);

} // namespace ravo
