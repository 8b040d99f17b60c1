#include "core/payroll/constants/whole_minutes.h"

#include "core/payroll/constants/event_records.h"
#include "core/runtime/amounts.h"

#include <cmath>

namespace ravo {

namespace {

constexpr int hourDecimals = 2;

} // namespace

double heuresALaMinute(double heures)
{
    constexpr int minutesPerHour = 60;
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

double heuresDuPrix(double duJour)
{
    return ArrondiDecimales(hourDecimals, duJour);
}

} // namespace ravo
