// The daily allowances of a stoppage, gross, as the Sécurité sociale is to pay them: estimated by
// what he was paid before it. The employer who advances them gets the real ones later.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/runtime/stored_types.h"

#include <optional>
#include <vector>

namespace ravo {

class DonneesDePaie;
struct ContexteEvaluation;
struct F_GHRSAL;

enum class CauseDArret { Maladie, AccidentDuTravail, Naissance };
// By what the reason is in the annual declaration: a company may have codes of its own.
CauseDArret causeDeLArret(DonneesDePaie& donnees, const ShortString<10>& motif);

// What the open payslip withholds, or gives back, for stoppages that have dates.
std::vector<F_GHRSAL> arretsDuBulletin(ContexteEvaluation& contexte);

// Of those days of a stoppage that started on `debut`, none of which is a waiting day. Nothing when
// the company's plan lacks a figure of the law.
std::optional<double> indemnitesJournalieres(ContexteEvaluation& contexte, CauseDArret cause,
                                             DayNumber debut, Periode jours);

// Those of the open payslip, of the stoppages whose nature names this item for them.
double indemnitesEstimees(ContexteEvaluation& contexte, int rubrique);

} // namespace ravo
