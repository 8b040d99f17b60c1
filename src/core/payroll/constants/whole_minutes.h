// Two decimals don't hold every minute: hours of 11,67 are 11 h 40, and six such days make 70
// hours, not 70,02. Whoever reads the hours of a day, to sum them, takes them so.
#pragma once

#include "core/datamodel/records/F_GHRSAL.h"

namespace ravo {

// The minutes that these hours stand for. A number that no minute gives stays as it is.
double heuresALaMinute(double heures);

// The same, of hours worked: an event, or a planned day, as its file has it.
F_GHRSAL avecSesMinutes(F_GHRSAL evenement);

// What a day costs, or adds to a month that absences are priced by. A payslip has hours of absence
// to the hundredth: so one of thirteen equal posts costs a thirteenth of the salary.
double heuresDuPrix(double duJour);

} // namespace ravo
