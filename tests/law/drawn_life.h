// Lives drawn from a seed: an ordinary contract, and a few of the things that happen to people.
#pragma once

#include "law/law.h"

#include <cstdint>

namespace ravo::law {

constexpr Month lastMonth = 14;

Life drawLife(std::uint64_t seed);
// He comes for some days or weeks, again and again.
Life drawShortContracts(std::uint64_t seed);
// He works for a school, or drives its pupils: its holidays leave him few hours or none, and his
// salary is the same all year.
Life drawSchoolYear(std::uint64_t seed);
// The holidays of 2026 after those of Christmas, in whole weeks.
extern const std::vector<Days> schoolHolidays;

} // namespace ravo::law
