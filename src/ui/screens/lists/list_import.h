// "Importer…" in the lists: the data import, a feature, offers itself to each list of a file that
// it can fill.
#pragma once

#include <functional>

namespace ravo {

struct ImportDesListes {
    std::function<bool(int fichier)> remplit; // by program file number
    std::function<void(int fichier)> ouvre;
};

ImportDesListes& importDesListes();

} // namespace ravo
