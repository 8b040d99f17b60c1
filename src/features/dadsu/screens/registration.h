// The DADS-U declarations.
#pragma once

namespace ravo {

void registerDadsu();

} // namespace ravo
