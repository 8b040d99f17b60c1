// What an hour of the stoppages of a payslip costs on a day: a month of few hours has dear ones.
// All of them cost `moyen` on average, but for a payslip that gives others back, whose lines have
// the difference, and for one that has days of rest alone: then each has the price of its month.
#pragma once

#include "core/datamodel/records/F_GHRSAL.h"
#include "core/payroll/events/absence_prices.h"

#include <vector>

namespace ravo {

struct ContexteEvaluation;

class PrixDesHeures {
public:
    PrixDesHeures(ContexteEvaluation& contexte, std::vector<F_GHRSAL> evenements, double moyen);

    double operator()(DayNumber jour) const;

private:
    const PrixDUneHeure* prixDu(DayNumber jour) const;

    double moyen_;
    std::vector<PrixDUneHeure> parContrat_; // each for its days of a month
};

} // namespace ravo
