// What a variable prints: the codes of its value, its type and its format.
#pragma once

#include "core/printing/form/form.h"

namespace ravo {

// Nothing changes when the user cancels, whatever he did under "Infos".
void EditeReference(TObjetItem& variable);

} // namespace ravo
