// The closed payslips that were not paid as they stand: corrected after their payment, or left out
// of it. The payments of the open month don't look at them any more, so somebody must be told.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

#include <QStringList>

#include <set>

namespace ravo {

class DonneesDePaie;

// A payslip whose payment nothing notes, as one in cash: taken as paid, or as still to be paid.
enum class SansNote : Byte { Verse, Du };

// What is left to pay of the payslips that he had closed within that period; below nothing when he
// has had too much.
double resteARegler(DonneesDePaie& donnees, int salarie, const Periode& periode, SansNote sansNote);

// A line for each employee, with what went out and his net; whoever that function hides is named
// without them. Somebody who had nothing is named only when others who are paid in the same way
// were: the company may pay later, or in a way that nothing notes. Earlier months of which he had
// a payslip closed within that one have a line of their own.
QStringList netsARegler(const Periode& mois, int fonction);

// To be asked once a later month is paid: a line for each month before that day of which no payment
// is noted, since the last one that was paid.
QStringList moisOublies(DayNumber avant, int fonction);

// The closed months whose payslips are to be paid next in one of these ways: that one, unless it
// was paid and others were forgotten before it.
Periode moisAPayer(const Periode& clos, const std::set<int>& modes);

// What is still to be paid out of the payslips that a purge up to that day would delete, the latest
// first: the same lines, without those who have had too much. A month of which no payment is noted
// has one line when it is of the payroll year just ended, and else was paid in some other way.
QStringList netsAvantPurge(DayNumber limite, int fonction);

} // namespace ravo
