// The hours that somebody entered as extra ones, for whoever is paid by the hour: those that the
// others of their days don't hold.
#pragma once

#include "core/payroll/events/late_hours.h"
#include "core/payroll/events/worked_shifts.h"

namespace ravo {

class HistoriqueDePaie;
// Of days of which nothing else is noted.
HeuresParJour heuresEnPlusDesAutresJours(ContexteEvaluation& contexte, Periode jours,
                                         PostesConnus connus);
// Overtime of days that his clock has. It is the one that the clock gives his week, as far as it
// gives any (article L3121-28); he worked the rest besides.
HeuresParJour heuresSupHorsDuPointage(ContexteEvaluation& contexte, Periode jours,
                                      PostesConnus connus);

// Of a part-timer, those beyond his contract: a total never held them, and their line has their
// salary.
double heuresComplementairesDatees(ContexteEvaluation& contexte, Periode mois, PostesConnus connus);
// The overtime of both kinds, until he left.
double heuresSupSaisies(ContexteEvaluation& contexte, Periode mois);
// Of both kinds, those of earlier days that the payslip of that closed month paid: they were learnt
// late.
double heuresEnPlusTardives(ContexteEvaluation& contexte, const HistoriqueDePaie& paie,
                            Periode mois);

} // namespace ravo
