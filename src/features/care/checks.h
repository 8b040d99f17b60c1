// The two checks of a company's data: do its records agree, and can each value be valid?
#pragma once

namespace ravo {

void registerCoherenceCheck();
void registerValueCheck();

} // namespace ravo
