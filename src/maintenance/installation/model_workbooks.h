// The workbooks that show how to fill the lists of an import: "imports/SALARIES.xlsx" has the
// titles of its columns, and the examples that data/imports/ gives.
#pragma once

namespace ravo {

// False when one cannot be written.
[[nodiscard]] bool installModelWorkbooks();

} // namespace ravo
