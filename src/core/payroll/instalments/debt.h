// How the debt of a loan stands, for every list, report and decision: what was lent is what was
// repaid and what is still due.
#pragma once

#include "core/datamodel/records/F_AMORTIS.h"
#include "core/datamodel/records/F_PRET.h"

#include <optional>
#include <vector>

namespace ravo {

struct SituationPret {
    double rembourse = 0; // of the capital
    double due = 0;
    double interets = 0;                     // of the instalments that were repaid
    std::vector<F_AMORTIS> restantes = {};   // those that were not
    std::optional<F_AMORTIS> prochaine = {}; // none once the loan is stopped
};

// Without a date, what closings and decisions have settled so far. With one, how the loan stood
// that day; or how it will stand, once the payslips to come have taken its instalments.
SituationPret situationDuPret(const F_PRET& pret, const std::vector<F_AMORTIS>& echeances,
                              std::optional<DayNumber> au = {});

// Its month is over, and nothing repaid it.
bool estEnRetard(const F_AMORTIS& restante);

} // namespace ravo
