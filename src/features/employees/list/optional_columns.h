// The columns that the user may give the employee list, worked out from the schema.
#pragma once

#include "core/forms/lists/list_properties.h"

namespace ravo {

TListProperty colonnesDesSalaries();

} // namespace ravo
