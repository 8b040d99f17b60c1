// The records of a calendar: its weekly pattern, its periods and its single days. Employee 0 is the
// company.
#pragma once

#include "core/runtime/stored_types.h"

namespace ravo {

void showJoursDuCalendrier(int salarie, DayNumber jour);
// The record of that day alone, which is created if need be.
void editJour(int salarie, DayNumber jour);

} // namespace ravo
