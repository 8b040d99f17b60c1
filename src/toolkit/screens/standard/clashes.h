// The question that a save puts when a value was changed here and elsewhere.
#pragma once

#include "core/database/record_edit.h"

namespace ravo {

class TMDIChildDeBase;

// The user sees both and chooses, one value after the other. A value that the screen shows is named
// and worded as there.
void chooseBetween(const Clashes& clashes, TMDIChildDeBase& ecran);

} // namespace ravo
