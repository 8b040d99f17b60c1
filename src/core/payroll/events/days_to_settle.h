// What the context's employee was paid beyond his contract, or not paid of it: the days on which
// his employment and his closed payslips disagree, without those that are all days off for him.
#pragma once

#include "core/datamodel/employee/paid_days.h"
#include "core/datamodel/records/F_RENSSAL.h"

namespace ravo {

struct ContexteEvaluation;

JoursARegler joursARegler(ContexteEvaluation& contexte, DayNumber debutDuBulletin);
// With those that are days off.
JoursARegler tousLesJoursARegler(ContexteEvaluation& contexte);

// His record with the dates of his stay that his closed payslips knew.
F_RENSSAL avecLeSejourConnu(const ContexteEvaluation& contexte);

// By his planning, or by what was clocked; as his company does when nothing says when he works.
bool aDesJoursDeTravail(ContexteEvaluation& contexte, const Periode& jours);

} // namespace ravo
