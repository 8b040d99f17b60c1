// Payslips that were calculated from something that has changed since: an item, a constant, the
// nature of an event, a parameter, here, on another workstation or by an import. Each is calculated
// once more, and its rounded amounts are compared; nothing of that is kept.
#pragma once

#include "core/database/transaction.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/constants/payroll_data.h"

#include <QElapsedTimer>

#include <map>

namespace ravo {

// One object for a run: changes to the plan are not seen meanwhile, and other workstations do not
// write. Call termine() before any dialog.
class BulletinsPerimes {
public:
    // Whether a new calculation would change his calculated payslip. Whoever cannot be tried is
    // taken to be up to date.
    bool estPerime(const F_SAL& salarie);
    // Those who could not, as their calculation asks a question.
    const std::vector<F_SAL>& nonVerifies() const { return nonVerifies_; }
    // Another workstation went on writing, or the user didn't wait for it: nobody is tried any
    // more.
    bool turnMissed() const { return turnMissed_; }
    void finish() { group_.reset(); }

    // Whether somebody has calculated an outdated payslip again since it was tried: the user may
    // take his time to answer.
    bool hasNewAmounts(const F_SAL& salarie);
    // Sends him back to be calculated. False when he is held elsewhere or cannot be written.
    [[nodiscard]] bool setBackToCalculate(const F_SAL& salarie);

private:
    // What the outdated payslips said, by internal number.
    std::map<int, std::vector<std::pair<int, double>>> perimes_;
    std::vector<F_SAL> nonVerifies_;
    bool turnMissed_ = false;
    FileOwner essai_;
    const BSEL_D_ChargeConstantesLocales plan_{essai_};
    // Rolled back; a server would be asked several times for each employee without it.
    std::optional<Transaction> group_;
    QElapsedTimer groupAge_;
};

} // namespace ravo
