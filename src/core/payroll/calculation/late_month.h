// A payslip that pays a month of the last payroll year, which was forgotten until a new one began.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_BNSSAL.h"
#include "core/datamodel/records/F_COTSAL.h"
#include "core/datamodel/records/F_CUMSAL.h"
#include "core/payroll/constants/period_totals.h"

namespace ravo {

// While it lives, the pay month is that of the payslip's last day, and the totals that have started
// again since are those of its year: the payslip is worked out, and printed, as it would have been
// then. It changes nothing for a payslip of this year.
class MoisDuBulletin {
public:
    MoisDuBulletin(SalarieEnPaie& salarie, DayNumber fin);
    ~MoisDuBulletin();
    MoisDuBulletin(const MoisDuBulletin&) = delete;

private:
    SalarieEnPaie* salarie_ = nullptr;
    Periode mois_; // that is open
    std::map<int, F_BNSSAL> rubriques_;
    std::map<int, F_COTSAL> cotisations_;
    std::map<int, F_CUMSAL> cumuls_;
};

} // namespace ravo
