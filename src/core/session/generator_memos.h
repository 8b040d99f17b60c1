// The memo file of the report generator, "<program>.mga": its settings, one record of each kind.
#pragma once

#include "core/database/record_file.h"
#include "core/session/records/MEMOSGA.h"

namespace ravo {

enum class GenreMemo : Byte { Ancien = 0, Reglages = 1, Niveaux = 2, Complement = 3 };

// Creates the file and the records that it lacks, and stands on that kind. Closed on failure.
File<MEMOSGA> UTILGA_OuvreMemosGA(GenreMemo genre);
bool UTILGA_PositionneMemosGA(const File<MEMOSGA>& memos, GenreMemo genre);

// Gives code table 495 the nine short texts of the settings, and table 30 the names of the levels.
void UTILGA_LibellesTable495(const MEMOSGA& reglages);
void UTILGA_LibellesTable30(const MEMOSGA& niveaux);

} // namespace ravo
