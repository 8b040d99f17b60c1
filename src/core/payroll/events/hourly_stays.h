// Which closed days were paid by the hour. Whoever comes for a season may have had a monthly wage
// before it, or have one since: what is learnt late of a day is settled by the contract of that
// day.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_RENSSAL.h"
#include "core/payroll/constants/kept_values.h"

#include <QScopedValueRollback>

#include <utility>
#include <vector>

namespace ravo {

class HistoriqueDePaie;
struct ContexteEvaluation;
struct F_CST;

// Of these days, the first one since which his payslips have paid him by the hour alone, up to the
// stay that his record has, and former stays at the same rate; the day after them when none has.
DayNumber premierJourALHeure(ContexteEvaluation& contexte, Periode jours);
// Whether a closed payslip has paid some of these by the hour, whatever stay it is of.
bool aEteALHeure(ContexteEvaluation& contexte, Periode jours);
// What payslips by the hour, up to that stay, paid in the months of these days.
void lisLaPaieALHeure(ContexteEvaluation& contexte, HistoriqueDePaie& paie, Periode jours);

// His record as it was when the payslip before that day was closed.
void reviensAvant(F_RENSSAL& fiche, DayNumber jour);

// Days of a month that an earlier contract paid, up to the next one or to the end of the month.
struct AncienneTranche {
    Periode jours;
    F_RENSSAL fiche;              // as it was then; the open payslip is still that of today
    TCacheCalculsStockes valeurs; // that were worked out with it
};
std::vector<AncienneTranche> anciennesTranches(ContexteEvaluation& contexte, Periode jours);

// While it lives, his record is that of then.
class SousAncienContrat {
public:
    SousAncienContrat(ContexteEvaluation& contexte, AncienneTranche& tranche);
    ~SousAncienContrat();
    Q_DISABLE_COPY_MOVE(SousAncienContrat)

private:
    ContexteEvaluation& contexte_;
    AncienneTranche& tranche_;
    const QScopedValueRollback<F_RENSSAL*> fiche_;
    const QScopedValueRollback<std::vector<std::pair<const F_CST*, double>>> evaluees_;
};

} // namespace ravo
