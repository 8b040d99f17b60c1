// What the routines of this folder share about set records. Other folders use bases.h.
#pragma once

#include "core/database/company/bases.h"

namespace ravo {

inline TDescripteurBase& setOrCurrent(TDescripteurBase* set)
{
    return set ? *set : GSOC_DonneBases();
}

inline const TDescripteurBase& setOrCurrent(const TDescripteurBase* set)
{
    return set ? *set : GSOC_DonneBases();
}

// Entries 1 to the count. The count is not trusted: the record may come from another program.
template <typename Set>
auto entriesOf(Set& set)
{
    return std::span(set.bases).first(std::min<int>(set.nombre, TDescripteurBase::maxBases));
}

const Dictionary* registeredDictionary(int id);

// A set record holds only a handle, so the base is kept alive here until it is closed.
void keepOpen(TEntreeBase& entry, std::shared_ptr<Database> base);
void closeEntry(TEntreeBase& entry);
// The entry goes on with another base. Answers the one that it had, still open.
std::shared_ptr<Database> exchangeBase(TEntreeBase& entry, std::shared_ptr<Database> base);

} // namespace ravo
