// Edits a letter: the word processor, and the fields that its marks stand for.
#pragma once

#include "core/database/record_file.h"
#include "core/session/records/FETATS.h"

namespace ravo {

// Makes one when `etat` has no name. True when it was saved; `etat` is then on it.
bool GA_LanceLettre(const File<FETATS>& etat, bool consultation = false);

void registerLetterEditor();

} // namespace ravo
