// Places of old records where a string stands today. A base cuts a string that is too long, so
// these values take their place while the record is copied, before any step sees it.
#pragma once

#include "core/database/record_file.h"
#include "core/datamodel/records/F_BILCUM.h"

#include <vector>

namespace ravo {

// On the bytes of a record of that version, in the buffer of today's file.
void placeChampsAnciens(const RecordFile& file, int version);

// Until 1.20 one record held ten months of an indicator. The employee's record is there already.
std::vector<F_BILCUM> moisDuCumulSocial(const F_BILCUM& ancien);

} // namespace ravo
