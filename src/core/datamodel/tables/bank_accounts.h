// French bank accounts (RIB): their check key, and the accounts of an establishment.
#pragma once

#include "core/database/record_file.h"
#include "core/datamodel/records/F_RIB.h"

namespace ravo {

// RI_Type_Rib
constexpr int ribEtablissement = 0;

// A part that is not a number beeps and counts as 0.
bool CleRibValide(const TRibCFONB& rib, int* reste = nullptr);
// The key is "01" to "97".
void CalculeCleRib(TRibCFONB& rib);
// A wrong key is replaced when `force` is set, or with `demande` when the user agrees. True when
// the key is right in the end.
bool ControleRib(TRibCFONB& rib, bool force, bool demande);

// Clears whatever lies beyond the end of each text.
void NormaliseInformationsBancaires(TRib& rib);

// What users know an account by: its bank, or else what they called it.
QString nomDuCompte(const F_RIB& compte);

// Only establishments have accounts here: any other type beeps and deletes nothing.
[[nodiscard]] bool SupprimeRibs(const File<F_RIB>& ribs, int type, ShortString<13> proprietaire);

} // namespace ravo
