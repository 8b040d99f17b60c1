// Sets of records that live in memory.
#include "core/database/company/bases.h"
#include "core/database/file_set.h"

#include <algorithm>

namespace ravo {

RecordBytes TBaseT::own(int number) const
{
    const auto held = std::ranges::find(records_, number, &Temporary::number);
    return held == records_.end() ? RecordBytes() : RecordBytes(held->bytes.get(), held->size);
}

bool TBaseT::holds(int number) const
{
    return !own(number).empty();
}

RecordBytes TBaseT::AjouteTemporaire(int number, std::size_t size)
{
    if (!holds(number) && size != 0)
        records_.push_back({number, size, std::make_unique<std::uint8_t[]>(size)});
    return own(number);
}

RecordBytes TBaseT::AjouteTemporaire(int number)
{
    const Dictionary* dictionary = GSOC_Dictionnaire();
    const TableDescription* table = dictionary ? dictionary->byNumber(number) : nullptr;
    return AjouteTemporaire(number, table ? table->bufferSize : 0);
}

RecordBytes TBaseT::DonneTemporaire(int number) const
{
    return owner() ? owner()->temporary(number) : own(number);
}

RecordBytes TBaseT::DonneTemporaireParent(int number) const
{
    return ContexteParent() ? ContexteParent()->temporary(number) : RecordBytes();
}

void TBaseT::CopieEnregistrement(int number, std::size_t length, bool fromParent) const
{
    const RecordBytes ours = DonneTemporaire(number);
    const RecordBytes parents = DonneTemporaireParent(number);
    length = std::min({length, ours.size(), parents.size()});
    std::copy_n((fromParent ? parents : ours).begin(), length,
                (fromParent ? ours : parents).begin());
}

void TBaseT::FermeItems()
{
    for (const Temporary& record : records_)
        std::fill_n(record.bytes.get(), record.size, std::uint8_t(0));
}

} // namespace ravo
