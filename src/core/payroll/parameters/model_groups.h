// The groups of cumuls whose values the payslips of a model show.
#pragma once

#include "core/datamodel/records/F_GROUPE.h"

#include <vector>

namespace ravo {

// By code. A group that no longer exists has only its code.
std::vector<F_GROUPE> groupesDuModele(int modele);
std::vector<F_GROUPE> groupesParDefaut();

// The constant of the company's hours: with none, the employees of the model would have no salary.
Operand horaireDUnNouveauModele();

[[nodiscard]] bool writeGroupesDuModele(int modele, const std::vector<F_GROUPE>& groupes);

} // namespace ravo
