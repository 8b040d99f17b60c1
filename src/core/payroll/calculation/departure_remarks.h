// What the calculation says of a last payslip.
#pragma once

#include "core/runtime/stored_types.h"

#include <QStringList>

namespace ravo {

class FileOwner;

// Of the owner's calculated employee, when he has left by the end of his pay period.
QStringList remarquesDuDepart(FileOwner& fichiers, DayNumber finDePeriode);

} // namespace ravo
