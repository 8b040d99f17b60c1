// The groups of cumuls whose values the payslips of a model show.
#pragma once

#include "core/datamodel/records/F_GROUPE.h"

#include <vector>

namespace ravo {

// By code. A group that no longer exists has only its code.
std::vector<F_GROUPE> groupesDuModele(int modele);
std::vector<F_GROUPE> groupesParDefaut();

[[nodiscard]] bool writeGroupesDuModele(int modele, const std::vector<F_GROUPE>& groupes);

} // namespace ravo
