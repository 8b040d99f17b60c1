// What a time clock tells of the weeks of whoever is paid by the hour and has no planning: in which
// of them he has had his other days off, and up to which day it was sent.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_GHRSAL.h"
#include "core/payroll/events/worked_shifts.h"

#include <map>
#include <set>
#include <span>

namespace ravo {

struct ContexteEvaluation;

// Of the days that a closed payslip had as planned, those that were clocked since, with what they
// have by the plan: the clock has the difference beside it. Whole hours and these would be longer
// than their times.
std::map<DayNumber, double> joursCorriges(std::span<const F_GHRSAL> evenements);

// The weeks of these days that a time clock knows, by their Mondays.
std::set<DayNumber> semainesPointees(ContexteEvaluation& contexte, Periode jours,
                                     PostesConnus connus);
// Those of which it has all that he worked. One that leave or his hire leaves a part of has the
// free days of the others.
std::set<DayNumber> semainesFaites(ContexteEvaluation& contexte, Periode jours,
                                   PostesConnus connus);

// Up to which day of that month the clock tells on which days he came: later days of others tell
// that he didn't. Wages may be paid before the month ends, and its last days be clocked later.
DayNumber finDuPointage(ContexteEvaluation& contexte, DayNumber jour, PostesConnus connus);

} // namespace ravo
