// Declares a tree by its levels (docs/lists.md).
#pragma once

#include "core/forms/lists/list_descriptor.h"
#include "toolkit/fields/lists/tree_field.h"

#include <optional>
#include <vector>

namespace ravo {

class ContexteEcran;

// The row procedure of a level. In a level held in memory, `rank` is that of the node among its
// parent's children, from 0. A row that is not described is left out.
ProcLigne decritNoeuds(std::function<std::optional<DescriptionNoeud>(int rank)> describe);
void declareArbre(ContexteEcran& contexte, int numero, std::vector<DescripteurListe> niveaux);

} // namespace ravo
