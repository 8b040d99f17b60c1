// The commands and choosers of the social funds.
#pragma once

namespace ravo {

void registerFunds();

} // namespace ravo
