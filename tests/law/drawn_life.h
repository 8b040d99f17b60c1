// Lives drawn from a seed: an ordinary contract, and a few of the things that happen to people.
#pragma once

#include "law/law.h"

#include <cstdint>

namespace ravo::law {

constexpr Month lastMonth = 14;

Life drawLife(std::uint64_t seed);
// He comes for some days or weeks, again and again.
Life drawShortContracts(std::uint64_t seed);

} // namespace ravo::law
