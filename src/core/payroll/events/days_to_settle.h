// What the context's employee was paid beyond his contract, or not paid of it: the days on which
// his employment and his closed payslips disagree, without those that are all days off for him.
#pragma once

#include "core/datamodel/employee/paid_days.h"

namespace ravo {

struct ContexteEvaluation;

JoursARegler joursARegler(ContexteEvaluation& contexte, DayNumber debutDuBulletin);

// By his planning, or by what was clocked; as his company does when nothing says when he works.
bool aDesJoursDeTravail(ContexteEvaluation& contexte, const Periode& jours);

} // namespace ravo
