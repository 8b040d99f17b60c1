// The indicators of the social report: their definition, what they are worth for an employee or for
// the company, and their calculation.
#pragma once

namespace ravo {

void registerIndicators();

} // namespace ravo
