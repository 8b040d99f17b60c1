// The daily allowances of a stoppage, gross, as the Sécurité sociale is to pay them: estimated by
// what he was paid before it. The employer who advances them gets the real ones later.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/payroll/events/known_stoppages.h"
#include "core/payroll/events/withheld_hours.h"
#include "core/runtime/stored_types.h"

#include <functional>
#include <optional>
#include <vector>

namespace ravo {

class DonneesDePaie;
struct ContexteEvaluation;
struct F_GHRSAL;

// Whether the open payslip has anything of stoppages: it may give back as many hours as it
// withholds, or have no more than their days of rest.
bool aDesArrets(ContexteEvaluation& contexte);
// What it withholds, or gives back, for stoppages that have dates.
std::vector<F_GHRSAL> arretsDuBulletin(ContexteEvaluation& contexte);
// The same for other absences.
std::vector<F_GHRSAL> absencesDuBulletin(ContexteEvaluation& contexte,
                                         const std::function<bool(const F_GHRSAL&)>& isOne);
// These are days of rest alone: their allowances are due, though he lost nothing on them.
bool aDesReposSeuls(ContexteEvaluation& contexte);

// What these events withheld of each day, whatever regularisations gave back since.
std::map<DayNumber, AbsenceDuJour> retenuParJour(ContexteEvaluation& contexte,
                                                 std::vector<F_GHRSAL> evenements, Periode jours);

// Of those days of a stoppage that started on `debut`, none of which is a waiting day. Nothing when
// the company's plan lacks a figure of the law.
std::optional<double> indemnitesJournalieres(ContexteEvaluation& contexte, CauseDArret cause,
                                             DayNumber debut, Periode jours);

// The number of days that a salary is kept for, if it was typed: the last ones of the payslip's
// stoppages.
std::optional<int> joursTapes(ContexteEvaluation& contexte);

// What these days of a withheld stoppage have of its allowances, beside each other: none for the
// waiting days, and more for later ones after an accident.
std::map<DayNumber, double> partsDesIndemnites(ContexteEvaluation& contexte,
                                               const F_GHRSAL& evenement);

enum class JoursEstimes { Tous, SansLesRendus, DesAccidents };
// Those of the open payslip, of these days, of the stoppages whose nature names this item for them.
// With `seuls`, of those that began within these.
double indemnitesEstimees(ContexteEvaluation& contexte, int rubrique,
                          JoursEstimes lesquels = JoursEstimes::Tous,
                          const std::vector<Periode>& seuls = {});

// What the open payslip taxes of its allowances beyond their usual part, or below 0 less: closed
// ones taxed those that it gives back as the nature that their stoppage had then.
double imposableReclasse(ContexteEvaluation& contexte);

} // namespace ravo
