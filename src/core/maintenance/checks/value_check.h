// Whether what a field stores can be valid for its type: damage shows as characters that nobody
// types, absurd amounts, and choices that are not in their list.
#pragma once

#include "core/forms/field_descriptor.h"

namespace ravo {

bool valeurPossible(const DescripteurChamp& champ);

} // namespace ravo
