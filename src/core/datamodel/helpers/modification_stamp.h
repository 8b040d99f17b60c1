// Who last changed a record, and when: the stamp that some records keep.
#pragma once

#include "core/datamodel/records/TModiFiche.h"

namespace ravo {

// Now, by the current user. The hour is stored as 93005 for 9:30:05.
TModiFiche modificationActuelle();

} // namespace ravo
