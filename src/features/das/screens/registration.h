// The commands and choosers of the annual declarations of salaries and fees.
#pragma once

namespace ravo {

void registerAnnualDeclarations();

} // namespace ravo
