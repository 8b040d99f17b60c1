// What a planning keeps of its weeks when it changes, or when somebody is given another.
#pragma once

#include "core/datamodel/events/week_calendar.h"

#include <vector>

namespace ravo {

// As GHR_CreeCalendrierSalarie, for the planning `suivant` that he follows from that day on: the
// days before it stay as they were too. Those that are paid keep theirs as well, and know what was
// agreed for them since.
[[nodiscard]] bool gardeSesSemainesAvant(const F_RENSSAL& ancienne, DayNumber depuis,
                                         const QString& suivant);

// The planning that he follows, once it was given to him, began on another day.
[[nodiscard]] bool dateSonPlanning(const F_RENSSAL& fiche, DayNumber depuis);
// That on which he left another one for it, as it is known now; 0 if he never did.
DayNumber debutDeSonPlanning(const F_RENSSAL& fiche);

// PlanningConvenu of whoever follows none.
constexpr int SansPlanning = -1;
int numeroConvenu(const QString& code);
QString codeConvenu(int numero);

// The parameters of overtime of whoever follows that planning, and of a week that was kept of it.
int groupeDuPlanning(const File<F_GHRTAB>& plannings, const QString& code);
std::optional<int> groupeGarde(const F_GHRCAL& semaine);

// The planning that a kept week is of. One that was kept by an earlier version doesn't tell it, nor
// does that of whoever followed none.
void suitLePlanning(F_GHRCAL& semaine, int numero);
std::optional<int> planningSuivi(const F_GHRCAL& semaine);

// Takes out those that would change what closed payslips were paid by, and answers them. Of a week
// that the end of a month cuts, whoever was paid its first days keeps these as his own. Nothing
// when a write failed.
[[nodiscard]] std::optional<std::vector<SemaineCalendrier>>
retireSemainesPayees(const File<F_GHRCAL>& calendriers, const PlanningAnnuel& planning,
                     std::vector<SemaineCalendrier>& semaines);

} // namespace ravo
