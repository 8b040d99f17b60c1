// What carrying fields by name cannot do when the files of an older company take today's layout:
// fields that changed their form, or whose place another field has taken.
#pragma once

#include "core/database/company/bases.h"

namespace ravo::upgrade {

// For GSOC_FixeMiseAJour. Versions are those of the dictionary, such as "2.2".
UpgradeStep VER_KQ_ConvertitFichier(Database& from, Database& to, int structure,
                                    const QString& target, const QString& current);

// A memo of versions up to 2.8: lines that each end with a zero and one more byte, then an empty
// one.
std::string VER_KQ_TexteMemo(std::string_view zone);

// The code of a change of situation, which was a rank in a list.
QString codeMotifSituation(int motif);

} // namespace ravo::upgrade
