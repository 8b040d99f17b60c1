// Edits a form of the report generator: the designer, and the fields that its variables stand for.
#pragma once

#include "core/database/record_file.h"
#include "core/session/records/FETATS.h"

namespace ravo {

// Makes one, of the kind in `etat`, when that has no name. True when it was saved; `etat` is then
// on it.
bool GA_LanceFormulaire(const File<FETATS>& etat, bool consultation = false);

void registerFormEditor();

} // namespace ravo
