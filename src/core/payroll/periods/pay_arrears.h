// What closed payslips would have paid more, had a raise been known in time. Each is worked out
// again as if it were open, and nothing of that is stored.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

#include <functional>
#include <vector>

namespace ravo {

struct F_SAL;

struct RappelDeSalaire {
    double brut = 0;
    // The days of payslips that don't follow from what is known, such as a typed salary, or that
    // the raise changes in part: their arrears are for the user to work out.
    std::vector<Periode> inconnus;
    // What they paid for a departure and was typed: the raise may count there as well.
    double indemnites = 0;
};

// Of the payslips that paid a day from `depuis` on. `augmente` gives the new salary, or hourly
// rate, for the one that a payslip had.
RappelDeSalaire rappelDeSalaire(const F_SAL& salarie, DayNumber depuis,
                                const std::function<double(double)>& augmente);

} // namespace ravo
