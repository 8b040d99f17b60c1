// What the closing of one payslip writes outside the employee's own records. Each step answers
// false when a write is refused, and the caller rolls back.
#pragma once

#include "core/payroll/constants/period_totals.h"

namespace ravo {

class HistoriqueDeCloture {
public:
    // A second payslip of the same date adds to the history of the first, unless `nouveauType` or
    // the accounting has the first already: it takes a payslip once.
    HistoriqueDeCloture(SalarieEnPaie& salarie, DayNumber date, bool nouveauType);

    [[nodiscard]] bool BCLO_G_HistoriseLignes();
    [[nodiscard]] bool BCLO_G_HistoriseCumuls();
    [[nodiscard]] bool BCLO_G_DateCommentaires();
    [[nodiscard]] bool BCLO_G_HistoriseVentilations();
    // Under the employee's closing counter, and with his duplicate.
    [[nodiscard]] bool BCLO_G_HistoriseAffectation();

    // What was paid beyond this payslip is for the next one, once it is closed alone.
    [[nodiscard]] bool reporteLesVersements();

    // These three also serve a payslip that is given up.
    [[nodiscard]] bool BCLO_G_DateHistoriques();
    [[nodiscard]] bool BCLO_G_SupprimeVentilations();
    // The instalments that the payslip took are paid, or else due again.
    [[nodiscard]] bool BCLO_G_SoldeEcheances(bool payees);

    // Whether the payslip was added to an earlier one.
    bool complete() const { return completes_; }

private:
    template <typename R, typename Add>
    bool addTo(R key, bool mayExist, const Add& add);
    bool writeLine(const F_RUB& rubrique);
    bool rembourseSesPrets();
    bool copyBreakdowns(int kind, const QString& key);

    SalarieEnPaie& salarie_;
    DonneesDePaie& donnees_ = salarie_.donnees;
    const int numero_;
    const ShortString<10> matricule_;
    const DayNumber date_;
    int type_ = 0;
    bool completes_ = false;
    // Whether each history has lines of this date and type already. It seldom has, and then none
    // is searched for among those of earlier months.
    bool hasItems_ = false;
    bool hasContributions_ = false;
    bool hasCumuls_ = false;
};

} // namespace ravo
