// What can be agreed with an employee, but was most often typed by mistake: the hours of a week
// for those of the month, a tax rate without its comma.
#pragma once

#include "core/payroll/employees/salary_values.h"

#include <QStringList>

namespace ravo {

// A sentence for each of the values that were just typed.
QStringList valeursDouteuses(const ValeursDuContrat& valeurs, int typeSalaire);

// The same of a tax rate that nobody has typed for whoever is hired again long after he left: the
// tax office gave it for some months. `lue` is his record in the former stay.
QStringList tauxDImpotDAvant(Class_CumulSalarie& cumuls, const F_RENSSAL& lue, DayNumber embauche);

} // namespace ravo
