// Carries records from one version of a table to another.
#pragma once

#include "core/database/record_file.h"

#include <vector>

namespace ravo {

// A field takes the value of its namesake. With none, it takes that of a field that has vanished
// from the very same place, which is a renaming; otherwise it starts at zero. Texts are cut or
// padded, integers widened, and integers become reals; a field that changed its nature in any other
// way starts at zero too, and is left to the upgrade hook.
class RecordConverter {
public:
    RecordConverter(const TableDescription& from, const TableDescription& to);

    // The record position is carried as well.
    void convert(RecordBytes from, RecordBytes to) const;

private:
    bool identical_;
    std::vector<std::pair<const FieldDescription*, const FieldDescription*>> fields_;
};

} // namespace ravo
