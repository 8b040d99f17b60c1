// The overtime that the hours typed for each day make, counted before their payslip is calculated.
#pragma once

#include "core/runtime/stored_types.h"

#include <QStringList>

namespace ravo {

class FileOwner;

// Of the owner's employee, in the weeks that the payslip up to `fin` pays: it is worked out unless
// a run has done so since they were typed. So is what weeks that were paid owe since. It is left to
// the user, and the remarks that come back name the weeks, when the planning alone makes it, and
// when overtime is typed on the payslip as well, which would be paid twice. No transaction need be
// open.
QStringList compteLesHeuresSupTapees(FileOwner& fichiers, DayNumber fin);

} // namespace ravo
