// Plannings of the company, from shifts: weekly models, the turns that they take, and the weeks
// whose overtime is counted together.
#pragma once

#include "law/drawn_shifts.h"

#include <functional>
#include <span>

namespace ravo::law {

using ShiftWeek = std::array<Shift, 7>; // from Monday

// With the planning of that number, which has this week all year.
void createWeek(int number, const QString& name, bool onHolidays, const ShiftWeek& week,
                const std::function<Shift(Shift)>& pauseOf = {});
// From 29 December 2025 on, that planning has the weeks of these models in turn.
void takeTurns(int number, std::span<const int> models);
// Parameters of overtime for as many weeks that go together, with their legal hours. Their number
// is that of the weeks.
void countOvertimeTogether(int weeks);
void countsTogether(int number, int weeks);

} // namespace ravo::law
