// Files that are small and read here and there, as a company's rules are.
#pragma once

#include "core/database/record_file.h"

namespace ravo {

// Asks a server for all of it in one request, where the reads to come would make dozens. Files on
// this machine are read as ever.
void readWhole(const RecordFile& file);

} // namespace ravo
