// Who works less in some weeks of the year than in the others, as a school does in its holidays,
// and has the same salary in all its months: an hour of his is worth a part of the hours of his
// contract, whatever a month happens to have.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

#include <span>

namespace ravo {

struct ContexteEvaluation;

// Whether the calendar year of that day has such weeks: without any hours, or with fewer than his
// contract, where the usual ones have more. Those of a rotation are no such weeks, since they come
// back within the month. A year that nobody has planned yet is as the last.
bool aUneAnneeDecoupee(ContexteEvaluation& contexte, DayNumber jour);

// Of successive weeks, by the hours that each has beyond his contract: some on end have fewer, and
// most of the others make up for them. A week that nobody has planned yet has those of the
// contract.
bool ontDesSemainesBasses(std::span<const double> ecarts);

} // namespace ravo
