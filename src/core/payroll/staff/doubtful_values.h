// What can be agreed with an employee, but was most often typed by mistake: the hours of a week
// for those of the month, a tax rate without its comma.
#pragma once

#include "core/payroll/employees/salary_values.h"

#include <QStringList>

namespace ravo {

// A sentence for each of the values that were just typed.
QStringList valeursDouteuses(const ValeursDuContrat& valeurs, int typeSalaire);

} // namespace ravo
