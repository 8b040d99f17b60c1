// The list of call-outs of whoever is on duty at home has these hours alone: a call-out is work
// (article L3121-9) beside that of the day, which went as planned.
#pragma once

#include "core/datamodel/records/F_GHRSAL.h"

#include <set>
#include <span>
#include <vector>

namespace ravo {

struct ContexteEvaluation;

// `pointages` are all hours that a file has of the context's employee. When each lies outside the
// times of his planning, and is too short to take the place of a day, adds the hours of their days:
// those that were clocked, else the planned ones. Returns these days.
std::set<DayNumber> ajouteLesJourneesDesInterventions(ContexteEvaluation& contexte,
                                                      std::vector<F_GHRSAL>& pointages);

// Those that an earlier file gave of a day whose own hours are `duJour`, as this one has them.
std::vector<F_GHRSAL> interventionsDejaPointees(ContexteEvaluation& contexte,
                                                std::span<const F_GHRSAL> duJour);

// On a day off, or before or after the times of his planning.
bool estHorsDeSesHoraires(ContexteEvaluation& contexte, const F_GHRSAL& pointage);

} // namespace ravo
