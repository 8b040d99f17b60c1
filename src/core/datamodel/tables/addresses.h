// The fields of an address, by the numbers that screens and report templates give them.
#pragma once

#include "core/runtime/value_ref.h"

namespace ravo {

struct TAdresse;

// Sub-field 1 to 11; the country is 10. Empty for any other number.
ValueRef DonneChampAdresse(int numero, TAdresse& adresse);

} // namespace ravo
