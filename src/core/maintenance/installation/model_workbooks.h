// The workbooks that show how to fill the lists of an import: the titles of their columns, and the
// examples that data/imports/ gives.
#pragma once

namespace ravo {

// False when one cannot be written.
[[nodiscard]] bool installModelWorkbooks();

} // namespace ravo
