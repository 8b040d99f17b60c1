// Advances that have been paid: the payslips of the month take them back.
#pragma once

#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/loans/entered_amounts.h"

#include <QStringList>

#include <span>

namespace ravo {

struct AcompteVerse {
    F_SAL salarie;
    int numero = 0;  // from 1
    Acompte saisi{}; // as it was when the user was asked
};

// Whether this user may have an advance withheld on the employee's payslip, which must be open.
bool mayWithholdAcompte(const F_SAL& salarie);
// Notes them as paid on that day, if they are not yet, and puts them on the payslips. Names those
// that could not be, and those whose amount a colleague has changed since.
QStringList withholdAcomptes(std::span<const AcompteVerse> acomptes, DayNumber date);

} // namespace ravo
