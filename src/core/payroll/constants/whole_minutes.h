// Two decimals don't hold every minute: hours of 11,67 are 11 h 40, and six such days make 70
// hours, not 70,02. Whoever reads the hours of a day, to sum them, takes them so.
#pragma once

#include "core/datamodel/records/F_GHRSAL.h"

namespace ravo {

// The minutes that these hours stand for. A number that no minute gives stays as it is.
double heuresALaMinute(double heures);

// The same, of hours worked: an event, or a planned day, as its file has it.
F_GHRSAL avecSesMinutes(F_GHRSAL evenement);

} // namespace ravo
