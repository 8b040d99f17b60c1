#pragma once

namespace ravo {

constexpr int DaysInAWeek = 7;
constexpr int MinutesInADay = 24 * 60;

} // namespace ravo
