// One import, from its file to the company: all of it or nothing. Lines that are refused change
// nothing, and the others go in.
#pragma once

#include "features/import/rules/parameters.h"

namespace ravo {

// In the open company. Answers 0 or a CodeImportation; the report says why.
int importeDonnees(const TParamImportation& parametres);

} // namespace ravo
