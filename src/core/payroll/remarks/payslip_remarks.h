// What a calculation has to say of the payslip that it has just made, beside its failures.
// Everybody who calculates a payslip for good asks here, so a new remark is one function and one
// line of the table in payslip_remarks.cpp.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

#include <QStringList>

namespace ravo {

class FileOwner;

// Of the owner's current employee, whose lines and cumuls are those of that calculation. `periode`
// is that of the payslip.
// Nobody is asked for a departure's indemnities that are to come.
QStringList remarquesDuBulletin(FileOwner& fichiers, Periode periode, bool signalerNegatifs = true,
                                bool indemnitesAVenir = false);

// The item of the indemnity that his reason to leave gives him on his last payslip, with the least
// that the law makes of it. Item 0 when there is none.
struct MinimumDuDepart {
    int rubrique = 0;
    double montant = 0;
    QString sansPaie; // a sentence on the months that it can't count; empty if it has them all
};
MinimumDuDepart minimumDuDepart(FileOwner& fichiers, Periode periode);

// Whether closed payslips owe a salary, or have it in excess, and nobody has typed what the remark
// on it asks for.
bool attendUnRappel(FileOwner& fichiers, Periode periode);

} // namespace ravo
