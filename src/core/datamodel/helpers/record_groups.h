// Reading and changing all the records that share the head of a key.
#pragma once

#include "core/database/record_file.h"

#include <functional>
#include <vector>

namespace ravo {

// From the key in the buffer, and while `belongs` holds. See recordsOf() for a walk.
template <RecordLayout R, typename Belongs>
std::vector<R> readGroupe(const File<R>& file, int index, Belongs belongs)
{
    std::vector<R> rows;
    for (const R& record : recordsFromKey(file, index)) {
        if (!belongs(record))
            break;
        rows.push_back(record);
    }
    return rows;
}

// From the key in the buffer, and while `belongs` holds, calls `change`, which answers whether it
// succeeded. False at the first failure: the caller rolls back.
template <RecordLayout R, typename Belongs, typename Change>
[[nodiscard]] bool changeGroup(const File<R>& file, int index, Belongs belongs, Change change)
{
    for (R& record : recordsFromKey(file, index)) {
        if (!belongs(record))
            return true;
        if (!change(record))
            return false;
    }
    return file.status() != Status::Failed;
}

// What a column of theirs comes to.
template <typename Rows, typename Column>
double sumColumn(const Rows& rows, Column column)
{
    double total = 0;
    for (const auto& row : rows)
        total += std::invoke(column, row);
    return total;
}

template <RecordLayout R, typename Belongs>
[[nodiscard]] bool deleteGroup(const File<R>& file, int index, Belongs belongs)
{
    return changeGroup(file, index, belongs, [&](R&) { return written(SDETRUIRE(file)); });
}

} // namespace ravo
