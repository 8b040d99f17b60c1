// A calculation of which only the figures remain, in memory: all that it writes is rolled back. Two
// payslips are the same when their amounts are.
#pragma once

#include "core/payroll/constants/evaluator.h"

#include <QScopedValueRollback>

#include <functional>
#include <utility>
#include <vector>

namespace ravo {

class FileOwner;
class TBaseF;

// Meanwhile nobody is asked: a payslip that needs an answer cannot be tried.
class SansQuestions {
public:
    SansQuestions();
    bool asked() const { return asked_; }

private:
    bool asked_ = false;
    QScopedValueRollback<EcransDuCalcul> screens_;
};

// On the owner's current employee, with the dates of his record. `avant` writes what has to count
// with him, and answers whether it could. False when no trial can be made: it would ask a question,
// he is dormant, another workstation is writing.
[[nodiscard]] bool computeEssai(FileOwner& fichiers, const std::function<bool()>& avant = {});

// What the set's payslip pays, withholds, declares and totals, rounded. A calculation may add lines
// that come to nothing, so these are left out.
std::vector<std::pair<int, double>> montantsDuBulletin(TBaseF& set);

} // namespace ravo
