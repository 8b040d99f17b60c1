// The leave of somebody whose closed payslips are opened again in a trial, the last of them first.
// What a departure settled, or the opening of a leave year moved, is as it was before.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

#include <map>
#include <optional>

namespace ravo {

class SalarieEnPaie;
struct ContexteEvaluation;
struct F_HAFF;

// By the last days of payslips.
using BrutsParJour = std::map<DayNumber, double>;

class CongesRouverts {
public:
    explicit CongesRouverts(SalarieEnPaie& salarie);

    // Call it while the payslip is still in the history.
    void rouvre(const F_HAFF& bulletin);
    // Once all are opened: of both years, the days that a departure paid as one, if nothing keeps
    // what each had.
    void partageLesAnnees(const F_HAFF& premier);
    // Nothing keeps the gross pay of the year before, once another one or a departure followed:
    // `dixieme` is what a day of it was worth.
    bool sansAnneeDAvant() const { return sansAnneeDAvant_; }
    void donneLeDixieme(double dixieme);
    // The tenth of a year counts what its earlier payslips would have paid more.
    void augmenteLesBruts(const BrutsParJour& enPlus);

private:
    bool rendLesDroitsSoldes(const F_HAFF& bulletin);

    SalarieEnPaie& salarie_;
    const int cloture_; // the month that ends their year
    DayNumber annee_;   // that the counters are of
    bool solde_ = false;
    bool sansAnneeDAvant_ = false;
};

// What the payslip paid for days that he took, and for those that were left at his departure.
struct CongesPayes {
    double pris = 0;
    double auDepart = 0;
};
// What a day of leave of the year before was worth, as the payslip paid it: by its trial without
// that price, or more closely by one with `connu`. Nothing when it paid none so.
std::optional<double> dixiemeRetrouve(ContexteEvaluation& essai, std::optional<double> connu,
                                      const CongesPayes& payes);

} // namespace ravo
