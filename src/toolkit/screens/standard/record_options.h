// How a record's screen is opened.
#pragma once

#include "core/database/record_file.h"

namespace ravo {

enum class ModeFiche {
    Creation = 1,
    Modification = 2,
    WithoutWrite = 6, // runs the procedures of a modification; the screen itself writes
    Copy = 7,         // a creation that starts from the current record
};

struct OptionsFiche {
    ModeFiche mode = ModeFiche::Modification;
    RecordNumber record = 0; // to edit or copy
    bool serie = false;      // after each creation, start another
    int navigationIndex = 1;
    int searchIndex = 1; // the index of the code
    int requete = 0;     // the joined SQL request
    bool consultation = false;
};

} // namespace ravo
