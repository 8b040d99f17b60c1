// Lists whose rows a screen holds in memory.
#pragma once

#include "forms/handlers.h"
#include "session/choosers.h"

#include <vector>

namespace ravo {

class ContexteEcran;

// Rows count from 0. `load` puts one where the columns are bound.
void declareListeMemoire(ContexteEcran& contexte, int numero, std::function<std::size_t()> count,
                         std::function<void(std::size_t row)> load);

// The rows selected in that list of the running screen, the last one first.
std::vector<std::size_t> lignesChoisies(int numero);

struct CodeEtIntitule {
    QString code;
    QString intitule;
};

// The title of that code among `codes`; empty when it is not there.
QString intituleDe(const std::vector<CodeEtIntitule>& codes, const QString& code);

// Validates a field that holds one of `codes`. The entity's own chooser does it when it has one;
// otherwise the zoom shows `codes` in a plain list.
Answer controleCodeParmi(FieldCall& call, NatureCode nature,
                         const std::vector<CodeEtIntitule>& codes);

// That plain list, modal; none when the user closes it.
std::vector<QString> choisitParmi(const std::vector<CodeEtIntitule>& codes);

} // namespace ravo
