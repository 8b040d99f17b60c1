// The import of data from a workbook or a text.
#pragma once

namespace ravo {

void registerImport();

} // namespace ravo
