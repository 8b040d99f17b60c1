// Deleting old histories, and the employees who have left.
#pragma once

#include "core/payroll/constants/period_totals.h"

namespace ravo {

// A purge leaves the current payroll year alone, and goes back one more year at most.
struct BornesPurge {
    DayNumber basse; // the last day before the previous payroll year
    DayNumber haute; // the last day before the current one
};
BornesPurge bornesDePurge();

struct DemandePurge {
    DayNumber limite = 0; // included
    bool duplicatasSeuls = false;
    Avancement avancement = {};
};

struct BilanPurge {
    bool terminee = false; // otherwise stopped, or failed; it may be run again
    bool erreur = false;
    QStringList verrouilles = {}; // the matricules of those who were left as they were
    QStringList cddEnCours = {};  // and of those whose contract keeps its payslips
};

BilanPurge purgeHistoriques(const DemandePurge& demande);

// Deletes, with their histories, the departed employees who are marked for it and to whom no loan,
// training, interview, leave request or contact refers. For the caller's transaction; answers how
// many, and nothing when a write is refused.
std::optional<int> BOUV_G_PurgeSortants();

} // namespace ravo
