#include "core/payroll/constants/whole_minutes.h"

#include "core/payroll/constants/event_records.h"
#include "core/runtime/amounts.h"

#include <cmath>

namespace ravo {

double heuresALaMinute(double heures)
{
    constexpr int minutesPerHour = 60, hourDecimals = 2;
    const double minutes = std::round(heures * minutesPerHour) / minutesPerHour;
    return ArrondiDecimales(hourDecimals, minutes) == ArrondiDecimales(hourDecimals, heures)
               ? minutes
               : heures;
}

F_GHRSAL avecSesMinutes(F_GHRSAL evenement)
{
    if (evenement.NE_CodeNature == parametresTemps().NatureHTrav)
        evenement.EV_Valeur = heuresALaMinute(evenement.EV_Valeur);
    return evenement;
}

} // namespace ravo
