// The weeks that somebody gave an employee, or a planning, and those that he kept of a former one.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_GHRCAL.h"
#include "core/datamodel/records/F_GHRTAB.h"
#include "core/payroll/events/computed_events.h"

#include <optional>
#include <span>
#include <vector>

namespace ravo {

struct ContexteEvaluation;

// Of `type` and `key`, those that have a day of the period.
std::vector<F_GHRCAL> semainesSaisies(ContexteEvaluation& contexte, int type, int key,
                                      Periode jours);
const F_GHRCAL* semaineDu(const std::vector<F_GHRCAL>& semaines, DayNumber jour);

// Whether another contract than that of its payslip was agreed since for a closed day, or the open
// one has its arrears, which follow the planning that is known for it by now.
bool aUnAutreContrat(ContexteEvaluation& contexte, DayNumber jour);

// His weeks on these days. Closed ones have the planning that was agreed for them since, and that
// of their payslips for whoever asks what these paid: the open payslip settles the difference.
// Arrears have settled that of another contract: its days go to `replanifies`. What was generated
// by the other planning goes out of `planning`.
std::vector<F_GHRCAL> sesSemaines(ContexteEvaluation& contexte, Periode jours,
                                  std::vector<F_GHRSAL>& planning,
                                  std::vector<Periode>& replanifies);
// Gives the hours that went as planned those of that planning too, unless more is known of their
// day: that is told as the difference. Answers those of the days that were off until then, in weeks
// of which the other days have hours.
std::vector<F_GHRSAL> suitLePlanningConvenu(ContexteEvaluation& contexte, Events evenements);
// Whether another one was agreed since for all these closed days.
bool aUnPlanningConvenu(ContexteEvaluation& contexte, Periode jours);
// Whether that was told since the last closing.
bool vientDEtreConvenue(const F_GHRCAL& semaine, const F_RENSSAL& fiche);
// The closed days that have another planning since then, from the first to the last, without those
// of which another contract has arrears, or with them; none usually.
enum class Replanifies { SansRappel, Tous };
Periode joursReplanifies(ContexteEvaluation& contexte,
                         Replanifies lesquels = Replanifies::SansRappel);
// Whether the week after the last closed day has been told: nobody may have known it when a leave
// before it was counted up to the eve of his return.
bool aUneSemaineDiteApresLaCloture(ContexteEvaluation& contexte);
// Whether a payslip has settled their hours since it was known, and so counted them by it.
bool estRegleSelonLeConvenu(ContexteEvaluation& contexte, Periode jours);
// The parameters of overtime of a planning that was agreed late, which may be none.
int groupeConvenu(const File<F_GHRTAB>& plannings, int suivant);
// In a trial, as if no other planning had been told since the closing of that day.
[[nodiscard]] bool oublieLePlanningConvenu(ContexteEvaluation& contexte, DayNumber cloture);
// What a run generated for these days goes by the planning, or the contract, that they have now.
[[nodiscard]] bool regenere(ContexteEvaluation& contexte, Periode jours);
// Gives him the planning that was told late from that day on, as if it had been told in time.
[[nodiscard]] bool replanifieDepuis(ContexteEvaluation& contexte, DayNumber depuis);

// Since when he has had the planning of that day, up to then; `premier` if it was so already.
DayNumber debutDuPlanning(ContexteEvaluation& contexte, DayNumber premier, DayNumber jour);

// The weekly model that a day would have had by the former planning whose week `gardee` is in: its
// weeks may have taken turns, which those that were kept tell. Nothing when they don't.
std::optional<int> modeleDeLaRotation(std::span<const F_GHRCAL> semaines, DayNumber gardee,
                                      DayNumber jour);

} // namespace ravo
