// Deleting a record with what the schema hangs on it.
#pragma once

#include "toolkit/screens/standard/deletion.h"

namespace ravo {

// FSS_S_OuvreFiche, refused while another record uses this one, and which deletes or empties what
// refers to it. `suppression` may add to both.
void deleteFiche(const ContexteEcran& owner, const RecordFile& file, Suppression suppression = {});

} // namespace ravo
