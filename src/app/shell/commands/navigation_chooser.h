// Lets the user pick a function to add to his navigation bar.
#pragma once

#include "toolkit/screens/bars/navigation_groups.h"

#include <optional>

namespace ravo {

constexpr int EcranElementsBarre = 1219;

std::optional<NavigationItem> PRGROOT_EcranElementsBarre();

} // namespace ravo
