// Changing a group of records in one transaction, and the marks that single out some of them: bits
// of their flags byte.
#pragma once

#include "core/database/transaction.h"
#include "core/datamodel/helpers/record_groups.h"

namespace ravo {

// changeGroup, all or nothing. A closed file has nothing to change.
template <RecordLayout R, typename Belongs, typename Change>
[[nodiscard]] bool changeTogether(const File<R>& file, int index, Belongs belongs, Change change)
{
    if (!file)
        return true;
    Transaction transaction(file);
    return changeGroup(file, index, belongs, change) && transaction.commit();
}

template <RecordLayout R, typename Belongs>
[[nodiscard]] bool deleteTogether(const File<R>& file, int index, Belongs belongs)
{
    return changeTogether(file, index, belongs, [&](R&) { return written(SDETRUIRE(file)); });
}

inline bool isMarked(std::uint8_t flags, int bit)
{
    return bit >= 0 && bit < 8 && (flags >> bit & 1);
}

// `flags` is in the file's buffer.
[[nodiscard]] inline bool deleteIfMarked(const RecordFile& file, std::uint8_t flags, int bit)
{
    return !isMarked(flags, bit) || written(SDETRUIRE(file));
}

[[nodiscard]] inline bool unmark(const RecordFile& file, std::uint8_t& flags, int bit)
{
    if (!isMarked(flags, bit))
        return true;
    flags &= ~(1 << bit);
    return written(SMODIFIER(file));
}

} // namespace ravo
