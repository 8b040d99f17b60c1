// What a move to another category means for an employee: his statuses, and his payslip model.
#pragma once

#include "core/datamodel/records/F_ORG.h"
#include "core/datamodel/records/F_RENSSAL.h"

#include <optional>

namespace ravo {

// His statuses follow, and are his own again if he comes back to the category that he had: `lue` is
// his record as it was read.
void changeCategorie(F_RENSSAL& fiche, const F_RENSSAL& lue, const F_ORG& categorie);

// The model that most of the other employees of a category have; nothing while it has none.
std::optional<int> modeleDeLaCategorie(const QString& categorie, const QString& sauf);

} // namespace ravo
