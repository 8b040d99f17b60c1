// The list of call-outs of whoever is on duty at home has these hours alone: a call-out is work
// (article L3121-9) beside that of the day, which went as planned.
#pragma once

#include "core/datamodel/records/F_GHRSAL.h"

#include <set>
#include <span>
#include <vector>

namespace ravo {

struct ContexteEvaluation;

// `pointages` are all hours that a file has of the context's employee. Unless it has most of his
// days, those that it gives outside the times of his planning, too short to take the place of a
// day, are call-outs: adds the hours of their days, those that were clocked, else the planned ones.
// Returns these days.
std::set<DayNumber> ajouteLesJourneesDesInterventions(ContexteEvaluation& contexte,
                                                      std::vector<F_GHRSAL>& pointages);

// Those that an earlier file gave of a day whose own hours are `duJour`, as this one has them.
std::vector<F_GHRSAL> interventionsDejaPointees(ContexteEvaluation& contexte,
                                                std::span<const F_GHRSAL> duJour);

// On a day off, or before or after the times of his planning.
bool estHorsDeSesHoraires(ContexteEvaluation& contexte, const F_GHRSAL& pointage);

} // namespace ravo
