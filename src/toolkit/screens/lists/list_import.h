// "Importer…" in the lists: the data import, a feature, offers itself to each list of a file that
// it can fill.
#pragma once

#include "core/database/record_file.h"

#include <functional>

namespace ravo {

struct ImportDesListes {
    std::function<bool(int fichier)> remplit;           // by program file number
    std::function<void(const RecordFile& ligne)> ouvre; // on a row of the list, if it has one
};

ImportDesListes& importDesListes();

} // namespace ravo
