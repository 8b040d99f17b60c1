// The keys that hold the commune of a DUCS code. A server with Oracle's syntax leaves an empty text
// out of a key, so there "no commune" is one blank.
#pragma once

#include "core/datamodel/records/F_DUCS2.h"
#include "core/datamodel/records/F_RUB.h"
#include "core/datamodel/records/F_TAB.h"

namespace ravo {

// Index 2. The commune counts for DUCS codes only.
void TABLE_PrepareCleComplete(F_TAB& record, int type, int caisse, int tauxNominal,
                              ShortString<10> code, ShortString<5> commune);
// Index 4.
void PrepareCleRubriqueDUCS(F_RUB& record, int type, int caisse, ShortString<5> code,
                            ShortString<5> commune, int tauxNominal, int rubrique);
// Index 1: keeps of `ligne` the fields of the key.
void PrepareCleDUCS2(F_DUCS2& record, F_DUCS2 ligne);

} // namespace ravo
