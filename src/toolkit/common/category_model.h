// The question that a change of category raises.
#pragma once

#include "core/database/file_set.h"
#include "core/datamodel/records/F_BMOD.h"

#include <optional>

namespace ravo {

// Asks which payslip model goes with the new category: that of the others who have it, or another
// when nobody has. `actuel` is the employee's own, or 0 for several people, and `sauf` his number.
// Nothing when the present one stays.
std::optional<F_BMOD> demandeModeleDeLaCategorie(FileOwner& owner, const QString& categorie,
                                                 int actuel = 0, const QString& sauf = {});

} // namespace ravo
