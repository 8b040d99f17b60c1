// The work file of a selection: copies of employee records, in the order asked for. It lives in
// memory and answers the verbs of record_file.h like any file, so lists and reports walk it as they
// would F_SAL. Its records begin with an F_SAL: read it through `as<F_SAL>()`.
#pragma once

#include "core/database/record_file.h"
#include "core/datamodel/records/F_SEL.h"

#include <span>

namespace ravo {

namespace IndexSelection {
constexpr int Numero = 1; // SA_No_Salarie, which a selection over periods may repeat
constexpr int Tri = 2;
} // namespace IndexSelection

// A value that follows the F_SAL part of each record.
struct SortValueField {
    FieldType type;
    int size;
};

// An empty file, ordered by the criteria of a selection record.
RecordFile createWorkFile(const F_SEL& selection);
// The same, ordered by further values that each record is given.
RecordFile createWorkFile(std::span<const SortValueField> values);

} // namespace ravo
