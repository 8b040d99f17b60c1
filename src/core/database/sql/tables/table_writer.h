// The statements that bring the tables of a file from the records that they hold to those wanted:
// a few for each table, however many the records, with the changed columns only.
#pragma once

#include "core/database/sql/tables/table_layout.h"

namespace ravo {

// `stored` is null for a new record, `wanted` for a deleted one.
struct RowChange {
    RecordImage stored;
    RecordImage wanted;
};

struct WriteStep {
    SqlScript statements;
    std::optional<int> rows; // that they must touch, when it is known
};

// Those of a guest must run after those of its host.
std::vector<WriteStep> writeSteps(const TableLayout& layout, const SqlDialect& dialect,
                                  const std::vector<RowChange>& changes);

} // namespace ravo
