// The call-outs of a day as its events have them, beside its own hours.
#pragma once

#include "core/datamodel/records/F_GHRSAL.h"

#include <span>
#include <vector>

namespace ravo {

struct ContexteEvaluation;
struct F_GHR;

// Without those that are cancelled.
std::vector<F_GHRSAL> heuresValides(ContexteEvaluation& contexte, const ShortString<4>& nature,
                                    DayNumber jour, bool (&isWanted)(const F_GHRSAL&));
// The day's own hours, as a file gave them with their times.
bool estPointee(const F_GHRSAL& evenement);
// What files gave of them. A closed day that was corrected has its differences too.
std::vector<F_GHRSAL> postesPointes(ContexteEvaluation& contexte, const ShortString<4>& nature,
                                    DayNumber jour);
// Each once, with its hours as they were corrected.
std::vector<F_GHRSAL> interventionsConnues(ContexteEvaluation& contexte,
                                           const ShortString<4>& nature, DayNumber jour);

// Makes these the call-outs of the day. What is paid stays, and the difference is entered beside
// it.
[[nodiscard]] bool enregistreLesInterventions(ContexteEvaluation& contexte, const F_GHR& nature,
                                              DayNumber jour,
                                              std::span<const F_GHRSAL> interventions);

} // namespace ravo
