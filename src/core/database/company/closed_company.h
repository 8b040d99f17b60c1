// A run on several companies closes one and opens the next. What outlives a company must open its
// files again.
#pragma once

#include "core/database/company/bases.h"

namespace ravo {

// Whether the file was opened in a company that is no longer the one of `bases`.
bool isOfClosedCompany(const TDescripteurBase* bases, const RecordFile& file);

} // namespace ravo
