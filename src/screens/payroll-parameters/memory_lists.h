// Lists and trees whose rows a screen holds in memory.
#pragma once

#include "forms/lists/list_descriptor.h"
#include "ui/fields/lists/tree_field.h"

#include <vector>

namespace ravo {

class ContexteEcran;

// Rows count from 0. `load` puts one where the columns are bound. The list opens on row `first`.
void declareListeMemoire(ContexteEcran& contexte, int numero, std::function<std::size_t()> count,
                         std::function<void(std::size_t row)> load, std::size_t first = 0);

// The rows selected in that list of the running screen, the last one first.
std::vector<std::size_t> lignesChoisies(int numero);

// The row procedure of a level of a tree.
ProcLigne decritNoeuds(std::function<DescriptionNoeud()> describe);
void declareArbre(ContexteEcran& contexte, int numero, std::vector<DescripteurListe> niveaux);

} // namespace ravo
