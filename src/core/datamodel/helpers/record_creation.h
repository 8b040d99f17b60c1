// Creating a record unless its key is taken.
#pragma once

#include "core/database/record_file.h"

namespace ravo {

// The key is that of index 1; a record that has it stays as it is. False on a closed file, and when
// the write is refused.
template <RecordLayout R>
[[nodiscard]] bool createIfMissing(const File<R>& file, const R& record)
{
    if (!file)
        return false;
    *file = record;
    if (found(SCHERCHER(file, 1)))
        return true;
    *file = record;
    return written(SCREER(file));
}

} // namespace ravo
