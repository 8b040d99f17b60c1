// What the calculation of all payslips has to say of the company itself. payslip_remarks.h has what
// it says of each payslip.
#pragma once

#include "core/runtime/dates.h"

#include <QString>

#include <array>
#include <memory>
#include <set>
#include <utility>
#include <vector>

namespace ravo {

class Class_BulletinSalarie;
class DonneesDePaie;
struct F_RENSSAL;

// Steps of the welcome page that were left out, and that payslips depend on: one line, with the way
// to each. Nothing once a month has been closed. `payes` people have a payslip.
QString etapesOubliees(DonneesDePaie& donnees, int payes);

// Of an association that still counts no apprenticeship tax, which it owes since March 2026.
QString taxeDesAssociations(DonneesDePaie& donnees);

// Whether an establishment owes the tax on wages, whose thresholds change each year.
bool doitLaTaxeSurLesSalaires();

// In the first month of a year, or of a company, the social security ceiling, the minimum wage, the
// default scale of income tax and the thresholds of the tax on wages while they are those of the
// last year.
QString valeursDeLAnPasse(DonneesDePaie& donnees);

// In the first month of a payroll year, the plannings whose weeks were typed for the last one
// alone: all their weeks are now the default one.
QString semainesDeLAnPasse();

// Those whose weeks take turns, when the open month has the first one that nobody gave: it and the
// next are the default week.
QString roulementsQuiFinissent();

// The first of the next year's weeks up to that day that his planning doesn't know yet, while it
// has others than its default one this year; else 0.
DayNumber debutDesSemainesInconnues(const F_RENSSAL& fiche, DayNumber jusquAu);

// Declarations to the funds keep the payslips as they were. After the contributions of payslips
// that end on these days have changed, those that counted them say something else until they are
// computed again.
QString declarationsDepassees(const std::set<DayNumber>& jours);

// The lines of contributions of a payslip, to compare it with what the next calculation makes.
using Cotisations = std::vector<std::pair<int, std::array<double, 3>>>;
Cotisations cotisationsDe(const Class_BulletinSalarie& bulletin);

// Grids of absences and hours that have complete lines up to that day, which no payslip counts
// until they are validated.
QString grillesAValider(DayNumber jusquAu);

// Loans that payslips would repay by that day, had somebody released them.
QString pretsADebloquer(DayNumber jusquAu);

// Who is ready to be paid, but for a hiring date that is missing or years away.
QString embauchesOubliees(DayNumber jusquAu);

// Whose fixed-term contract was prolonged into the open month once its end was paid: nobody pays
// them on.
QString contratsProlonges();

// Who left in a month that was closed before anybody knew, or that another program paid, and still
// has leave to be paid.
QString departsASolder(DonneesDePaie& donnees);

// Whose share of the profits no payslip pays, while those of others are paid on theirs: his model
// has no line for it, or he has left.
QString partsSansLigne(DonneesDePaie& donnees);

// Whose stoppage, or unpaid leave, runs up to the month that was just opened and ends by its last
// day: whoever isn't back then is paid until its prolongation is entered.
QString arretsQuiFinissent();

// Whose two records have together worked more than 35 hours in a week, which one employer owes as
// overtime (article L3121-28).
QString deuxEmplois(const std::shared_ptr<DonneesDePaie>& donnees);

} // namespace ravo
