// What the payslips owe the funds, by employee, establishment and item. Nothing else of a
// computation reads them.
#pragma once

#include "core/payroll/constants/paid_history.h"
#include "features/ducs/rules/ducs_computation.h"

namespace ravo {

struct F_RENSSAL;

// What a payslip owes for one item, of the employee and the employer together.
struct CotisationDue {
    DayNumber debut = 0; // the day after the contribution before
    DayNumber date = 0;
    DayNumber payeLe = 0;
    int bulletin = 0; // the rank of the payslip
    double base = 0;
    double taux = 0;
    double montant = 0;
    double horsTaux = 0; // of the amount: what somebody typed or corrected

    bool estNulle() const { return base == 0 && montant == 0; }
};
using CotisationsDues = std::vector<CotisationDue>;

// An employee at one of the establishments that paid him.
struct PaieDUCS {
    const F_SAL& salarie;
    const F_RENSSAL& fiche; // as he was at the end of the period
    const F_ETA& site;
    const HistoriqueDePaie& paie;
    Periode sansBulletin; // he was employed then, and no payslip tells of it

    // Of the payslips made there.
    CotisationsDues cotisations(const F_RUB& rubrique, const Periode& periode) const;
    // Whether some of the days without a payslip come since then.
    bool manqueDepuis(DayNumber jour) const;
};

// Gives `visit` everybody whom these establishments paid in the period. Answers why it stopped
// before the last one, if it did.
[[nodiscard]] std::optional<BilanDUCS::Issue>
readPaies(const PlageDUCS& plage, const Periode& periode, const TablesDUCS& tables,
          const std::function<void(const PaieDUCS&)>& visit, const SuiviDUCS& suivi = {});

// His payslip of the month has no contributions yet.
bool attendSonCalcul(const F_SAL& salarie);
// The establishments of those.
std::set<QString> sitesACalculer();

} // namespace ravo
