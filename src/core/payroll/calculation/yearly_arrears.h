// Each month pays the average of a year that has weeks without hours: who leaves before these has
// worked more than he was paid, and his last payslip pays the rest (article L3121-44).
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

namespace ravo {

class HistoriqueDePaie;
struct ContexteEvaluation;

struct RappelDeLAnnee {
    double montant = 0;
    Periode jours = {}; // of his year; it may be known that he has one, and not what it owes
    double prevues = 0, payees = 0;
};
// Due at his departure, whether it was paid or not.
RappelDeLAnnee rappelDeLAnnee(ContexteEvaluation& contexte);

// In that history alone, gives these arrears to the months that they are for, as far as payslips
// since his departure have paid them, or the last of them has `aPayer` that is still to be typed.
void etaleLeRappelDeLAnnee(ContexteEvaluation& contexte, HistoriqueDePaie& paie, double aPayer);

} // namespace ravo
