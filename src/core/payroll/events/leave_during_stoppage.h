// Leave stops on the eve of a work stoppage and goes on after it, whichever of the two is told
// first.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_GHRSAL.h"

#include <vector>

namespace ravo {

class DonneesDePaie;
struct ContexteEvaluation;

// The parts of a leave outside his stoppages: itself alone when it has no day of theirs.
std::vector<F_GHRSAL> congeHorsDesArrets(ContexteEvaluation& contexte, const F_GHRSAL& conge);

// From the first to the last day that these parts leave out of it; none usually.
Periode joursEnArret(const F_GHRSAL& conge, const std::vector<F_GHRSAL>& parties);

// Since when he may have been on that leave: a stoppage that ended on its eve has taken its first
// days, or has cut it in two.
DayNumber debutAvantLArret(DonneesDePaie& donnees, const F_GHRSAL& conge);

// His leave that has some of these days.
std::vector<F_GHRSAL> congesEntre(ContexteEvaluation& contexte, Periode jours);

// An absence that is told for several at once, as a closure is, has none of the days of his
// stoppages and of the leave that he had already. Answers false when a write failed.
[[nodiscard]] bool saisitCeQuIlNAPas(ContexteEvaluation& contexte, F_GHRSAL absence);
// What that has entered of it.
std::vector<F_GHRSAL> absencesSaisiesPour(ContexteEvaluation& contexte, const F_GHRSAL& absence);

// Takes the days of a stoppage, which is stored, off his leave: the open payslip gives back those
// that closed ones have counted. Says so, and answers false when a write failed.
[[nodiscard]] bool coupeLesConges(ContexteEvaluation& contexte, Periode arret);

} // namespace ravo
