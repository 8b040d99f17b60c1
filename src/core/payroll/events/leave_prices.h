// What the days of leave of a payslip cost: those that it takes, learns or gives back.
#pragma once

#include "core/datamodel/records/F_GHRSAL.h"
#include "core/payroll/events/worked_shifts.h"

#include <optional>
#include <vector>

namespace ravo {

struct ContexteEvaluation;

// The leave that the payslip takes, or gives back, or the part of it that is being priced.
std::vector<F_GHRSAL> congesAPayer(ContexteEvaluation& contexte);
// What a day of it would have brought whoever is paid by the hour: his typed hours leave it out.
// Leave that is learnt late goes with that of its closed month, which may have had the tenth of the
// year: that is money, and no hours.
enum class MoisClos { CommePayes, SelonLeursHeures };
double salairePerduDUnJour(ContexteEvaluation& contexte, MoisClos prixDesMoisClos);
// The hours that he was to work during all the leave that a closed month paid.
double heuresDesConges(ContexteEvaluation& contexte, Periode mois);
// By how much the monthly salary of its days is more than that of the payslip: the sum over these
// days, which may be of earlier months, or of another contract.
double ecartDesConges(ContexteEvaluation& contexte);
// The days that a leave has in that month.
double joursDuMois(ContexteEvaluation& contexte, const F_GHRSAL& conge, Periode mois);
// The leave of a closed month, each with its days of it; what was given back is negative.
std::vector<F_GHRSAL> congesDuMois(ContexteEvaluation& contexte, Periode mois, PostesConnus connus);
// What the payslip pays for its `jours` of leave when it learns, or gives back, some of closed
// months: what these would have paid, had they known it, less what they did, and its own days.
// Nothing when it has no such leave, or days that somebody typed.
std::optional<double> indemniteDesCongesCorriges(ContexteEvaluation& contexte, double jours);
// When it takes as many days as it gives back: what their salary differs, which is withheld.
double salaireDesCongesDeplaces(ContexteEvaluation& contexte);
// He has left, and no payslip has paid his untaken leave yet.
bool soldeSonDepart(ContexteEvaluation& contexte);
// The same, before the days of the payslip.
bool apprendSonDepart(ContexteEvaluation& contexte);
// The days of closed months that the payslip learns, his last one too: the leave of their month may
// have another price now.
Periode joursDesCongesAppris(ContexteEvaluation& contexte);
// The first day of the month of the leave that the payslip pays, once all of it was learnt late;
// otherwise 0.
DayNumber moisDesCongesPrisAvant(ContexteEvaluation& contexte);
// The same, unless the payslip also pays what he leaves untaken.
DayNumber moisDesCongesAppris(ContexteEvaluation& contexte);

} // namespace ravo
