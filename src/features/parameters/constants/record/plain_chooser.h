// Fields that name a record of a file which may have no list of its own.
#pragma once

#include "core/forms/handlers.h"
#include "core/session/choosers.h"

#include <vector>

namespace ravo {

struct CodeEtIntitule {
    QString code;
    QString intitule;
};

// The title of that code among `codes`; empty when it is not there.
QString intituleDe(const std::vector<CodeEtIntitule>& codes, const QString& code);

// Validates a field that holds one of `codes`. The entity's own chooser does it when it has one;
// otherwise the zoom shows `codes` in a plain list.
Answer checkCodeParmi(FieldCall& call, NatureCode nature, const std::vector<CodeEtIntitule>& codes);
void declarePlainChooserSample();

} // namespace ravo
