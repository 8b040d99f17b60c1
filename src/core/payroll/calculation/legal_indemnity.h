// What the law gives whoever is dismissed, leaves by agreement or retires (articles L1234-5,
// R1234-2 and D1237-1 of the labour code).
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

#include <map>

namespace ravo {

struct ContexteEvaluation;

struct IndemniteDeDepart {
    double montant = 0;
    bool exacte = false; // his payslips leave no doubt about the salary that it counts
    Periode annee;       // whose pay it counts
    double auPlus = 0; // had he been absent on none of these days; a tenth more if some are unknown

    bool estDepassee(double payee) const
    {
        constexpr double aEuro = 1;
        return payee >= (exacte ? montant + aEuro : std::max(montant + aEuro, auPlus));
    }
};

// Of the employee of the context, for the indemnity that his reason gives him. `rappels`: the open
// payslip lacks them yet.
IndemniteDeDepart indemniteDeLaLoi(ContexteEvaluation& contexte, double rappels = 0);

// What the payslip pays above it, if he leaves by agreement: it owes the CSG and the CRDS.
double partAuDelaDeLaLoi(ContexteEvaluation& contexte);

// What he would have had until the end of a notice that he doesn't work (article L1234-5): his
// salary, his monthly bonuses and commissions, what his planning gives for Sundays, public holidays
// and nights, and the benefits in kind that he gives back.
double indemniteDePreavis(ContexteEvaluation& contexte);

// For a payslip that follows his last one: what closed ones have paid for his departure since the
// month in which he left, by item.
std::map<int, double> indemnitesDejaPayees(ContexteEvaluation& contexte);

// Of the notice, what the open payslip has to pay: his last one, if his record says that it is paid
// or he is unfit after an accident, less what others of the same month gave. So has a later one
// when none has paid any.
double preavisDuBulletin(ContexteEvaluation& contexte);

} // namespace ravo
