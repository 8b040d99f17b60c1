#pragma once

namespace ravo {

void registerDucs();

} // namespace ravo
