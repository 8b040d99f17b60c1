// What the hours that somebody typed for a month tell of others, which they may hold or not.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

namespace ravo {

struct ContexteEvaluation;

// Those that earlier payslips paid for an absence come off the open month (above 0) or are given
// back (below 0). Whether he has taken them off that total himself, or added them to it.
bool sontDejaOtees(ContexteEvaluation& contexte, double heures);
// Whether the total is so far from a usual month that he may have: nobody knows.
bool peuventEtreOtees(ContexteEvaluation& contexte, double heures);

// What closed payslips of that month paid, without the days on which the company was closed.
// Whoever is paid by the hour has no hours on a bridge, but a total that has just these too was
// given it.
double sansJoursFermes(ContexteEvaluation& contexte, Periode mois, double payees, double connues);
// Of his extra hours of this month, those that a total holds which somebody typed: it is more than
// the others.
double heuresDansLeTotal(ContexteEvaluation& contexte, double enPlus);
// Of the overtime that the open payslip pays by his clock, what the typed totals of closed months
// left out: its weeks may have begun in them.
double heuresSupOmisesAvant(ContexteEvaluation& contexte, double heuresSup);

} // namespace ravo
