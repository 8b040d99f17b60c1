// The general flags of the records that make up a payroll plan: items, constants, models, tables.
#pragma once

#include "core/runtime/stored_types.h"

namespace ravo {

namespace IndicateurPlan {
constexpr Byte CodeReserve = 0x01; // a stub, while its record screen is open
constexpr Byte Retire = 0x04;
constexpr Byte Transmis = 0x08; // to the companies, when they merge the plan
constexpr Byte Standard = 0x20;
constexpr Byte DeBase = 0x80;
} // namespace IndicateurPlan

} // namespace ravo
