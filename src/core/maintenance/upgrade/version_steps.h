// What each version changed in a company's data. The table is in version_steps.cpp.
#pragma once

#include <functional>

namespace ravo::upgrade {

// Calls `enregistre` with each version and what brings the data of the one before to it. A version
// without an entry changed nothing.
void chaqueVersion(const std::function<void(int version, std::function<bool()> etape)>& enregistre);

} // namespace ravo::upgrade
