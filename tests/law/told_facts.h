// What a clerk does for somebody of whom he learns some facts in time and others late.
#pragma once

#include "law/drawn_facts.h"
#include "support/payroll/told_lives.h"

namespace ravo::law {

inline constexpr int monthsOfFactsAndAfter = 5;

// In time: even those that are late.
test::Recit tell(const Person& person, Opening opening, bool isLate);

} // namespace ravo::law
