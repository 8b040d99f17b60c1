// Whoever was paid beyond his contract may have had those days taken back by the user, who then
// wants nothing more of it.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

#include <vector>

namespace ravo {

enum class ValeurCumul;
struct ContexteEvaluation;

// Whether the open payslip (Intermediaire), or the closed ones of its month (Mois), take back the
// salary that others paid for `jours`: less than their own earn on the salary's line, or that
// salary below 0 on a gain that can only be typed. Another amount there, as a bonus that he wasn't
// due, is none of theirs.
bool reprendDuSalaire(ContexteEvaluation& contexte, const std::vector<Periode>& jours,
                      ValeurCumul bulletins);

} // namespace ravo
