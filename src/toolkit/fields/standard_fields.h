// Which control each field type gets.
#pragma once

namespace ravo {

// Every visible type but lists and trees, which keep the factory of type 15 for grids.
void registerStandardFields();

} // namespace ravo
