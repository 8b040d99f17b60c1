// The bank details that the online service completes: the request is sent first, and its answer
// read later.
#pragma once

namespace ravo {

void registerIbanAssistant();

} // namespace ravo
