// What the calculation of all payslips has to say of the company itself. payslip_remarks.h has what
// it says of each payslip.
#pragma once

#include "core/runtime/dates.h"

#include <QString>

namespace ravo {

class DonneesDePaie;

// Steps of the welcome page that were left out, and that payslips depend on: one line, with the way
// to each. Nothing once a month has been closed. `payes` people have a payslip.
QString etapesOubliees(DonneesDePaie& donnees, int payes);

// In the first month of a year, the social security ceiling and the minimum wage while they are
// those of the last one.
QString valeursDeLAnPasse(DonneesDePaie& donnees);

// Declarations to the funds keep the payslips as they were. After a payslip of that day has
// changed, those that were computed before say something else until they are computed again.
QString declarationsDepassees(DayNumber jour);

} // namespace ravo
