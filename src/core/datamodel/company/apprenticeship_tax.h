// Whether an establishment owes the apprenticeship tax: ET_AssujTaxeProf.
#pragma once

#include "core/runtime/stored_types.h"

namespace ravo::TaxeApprentissage {

constexpr Byte NonDue = 0;
constexpr Byte Due = 1;
constexpr Byte PasCeMois = 2; // it does, but for a month with an apprentice and low wages

} // namespace ravo::TaxeApprentissage
