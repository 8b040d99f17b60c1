// What a raise that was learnt late is owed for closed payslips. The remark on it asks those who
// open them again (core/payroll/periods/pay_arrears.h), which stand above it.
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

// What an hour of his has its price from: his salary, or hourly rate, and the hours of his month.
struct PaieConvenue {
    double salaire = 0;
    double heures = 0;
    bool aLHeure = false;
};
// The new one, for the one that a payslip had.
using Augmente = std::function<PaieConvenue(const PaieConvenue&)>;

// As rappelDeSalaire(), which the program puts here when it starts.
using CalculDuRappel = std::function<RappelDeSalaire(const F_SAL& salarie, DayNumber depuis,
                                                     bool aLHeure, const Augmente& augmente)>;
CalculDuRappel& calculDuRappel();

} // namespace ravo
