// What the days of leave of a payslip cost: those that it takes, learns or gives back.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

#include <map>
#include <optional>

namespace ravo {

struct ContexteEvaluation;
struct F_GHRSAL;

// Of the days of leave that the payslip takes, or gives back, by how much their monthly salary is
// more than that of the payslip: the sum over these days. They may be of earlier months, or of
// another contract.
double ecartDesConges(ContexteEvaluation& contexte);
// The days that a leave has in that month.
double joursDuMois(ContexteEvaluation& contexte, const F_GHRSAL& conge, Periode mois);
// What the payslips of that month paid for each day of the line that is being worked out; nothing
// when these aren't known here.
std::optional<double> prixPaye(ContexteEvaluation& contexte, Periode mois);
// A payslip may take leave and give back days that an earlier one paid: these go back at what was
// paid for them, and not at the price of the others. What that adds to its `jours` at `prix` each.
double ecartDesCongesRendus(ContexteEvaluation& contexte, double jours, double prix);
// Leave of several months, or of a closed one that is learnt with his departure, has the price of
// each month. Nothing when the payslip has one price for all of its `jours`.
struct PrixDesConges {
    double jours = 0, prix = 0; // of a day
};
using PrixParMois = std::map<DayNumber, PrixDesConges>;
PrixParMois prixDesCongesParMois(ContexteEvaluation& contexte, double jours);
// When it takes as many days as it gives back: what their salary differs, which is withheld.
double salaireDesCongesDeplaces(ContexteEvaluation& contexte);
// He has left, and no payslip has paid his untaken leave yet.
bool soldeSonDepart(ContexteEvaluation& contexte);
// The first day of the month of the leave that the payslip pays, once all of it was learnt late;
// otherwise 0.
DayNumber moisDesCongesPrisAvant(ContexteEvaluation& contexte);
// The same, unless the payslip also pays what he leaves untaken.
DayNumber moisDesCongesAppris(ContexteEvaluation& contexte);

} // namespace ravo
