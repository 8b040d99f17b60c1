// For who only asks whether something has changed on the server.
#pragma once

#include <cstdint>

namespace ravo {

// How many writes this program has made on a server.
std::uint64_t serverWrites();

} // namespace ravo
