// The closed days on which somebody's contract was suspended, and that nobody paid: his salary has
// none of their planned hours.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_RENSSAL.h"

#include <optional>
#include <vector>

namespace ravo {

// joursSuspendus(), read for the days of closed months that his last payslip hasn't paid.
class JoursSuspendus {
public:
    explicit JoursSuspendus(const F_RENSSAL& fiche) : fiche_(fiche) {}
    bool operator()(DayNumber jour) const;
    // The first of them within these days; 0 without any.
    DayNumber premier(Periode jours) const;

private:
    const std::vector<Periode>& tous() const;

    const F_RENSSAL& fiche_;
    mutable std::optional<std::vector<Periode>> jours_;
};

} // namespace ravo
