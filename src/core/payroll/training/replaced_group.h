// The records that hang on another and are always rewritten together.
#pragma once

#include "core/datamodel/helpers/record_groups.h"

#include <vector>

namespace ravo {

// In place of those that belong, from the key in the buffer on. Each row gets the number and the
// counter that it is given.
template <RecordLayout R, typename Belongs>
[[nodiscard]] bool replaceGroupe(const File<R>& file, int index, Belongs belongs,
                                 std::vector<R>& rows)
{
    return deleteGroup(file, index, belongs) && std::ranges::all_of(rows, [&](R& row) {
               row.NoEnreg = 0;
               *file = row;
               const bool created = written(SCREER(file));
               row = *file;
               return created;
           });
}

} // namespace ravo
