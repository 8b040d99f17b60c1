// Whether a code of the training tables is used: then it is not deleted.
#pragma once

#include "core/datamodel/records/F_TABGRH.h"

namespace ravo {

bool codeDeFormationUtilise(const F_TABGRH& entree);

} // namespace ravo
