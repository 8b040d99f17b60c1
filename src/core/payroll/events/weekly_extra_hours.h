// A part-timer's hours beyond his contract, week by week: those that were typed or clocked for his
// days, and those that were entered as such with their dates. Each week has a tenth of its contract
// at the lower premium (article L3123-29), but for those of an amendment. Closed payslips may have
// paid some of a week: because the end of a month cuts it, as a total that somebody typed, or
// before more was learnt of it.
#pragma once

#include "core/payroll/constants/evaluator.h"

namespace ravo {

// What the open payslip owes of the weeks that are known.
struct HeuresEnPlus {
    double heures = 0;
    double auDelaDuDixieme = 0; // of these, beyond the tenth of their week
    double sansDates = 0;       // of these, those that nobody entered as such
    Periode jours = {};         // from the first of these weeks to the last

    // The first that has more than a third of its contract (article L3123-20), with those that
    // other payslips paid of it.
    struct Semaine {
        Periode jours = {};
        double heures = 0;
        double contrat = 0;
    };
    Semaine auDelaDuTiers = {};
};
HeuresEnPlus heuresEnPlus(ContexteEvaluation& contexte);

// What pays them by itself: heuresEnPlus().sansDates. Below 0 when earlier weeks have fewer since.
// Where the hours of the period are typed, which hold them, only what is taken back of those that
// closed payslips had paid.
double heuresAuDelaDuContrat(ContexteEvaluation& contexte);

// Of all extra hours of the open payslip, those within the tenth of their week. A total that was
// typed is that of the weeks that are known, and of the one that the end of the month cuts; what is
// left of it has the tenth of the month.
double heuresAuDixiemeDesSemaines(ContexteEvaluation& contexte);

} // namespace ravo
