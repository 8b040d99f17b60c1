#include "core/database/sequences.h"

#include "core/database/keys.h"
#include "core/database/record_backend.h"

#include <limits>

namespace ravo {

void Sequences::Sequence::raiseTo(std::uint32_t value)
{
    if (value > highest) {
        highest = value;
        changed = true;
    }
}

Sequences::Sequences(const TableDescription& table) : sequences_(1)
{
    for (const FieldDescription& field : table.fields) {
        if (field.counter)
            sequences_.push_back({&field});
    }
}

bool Sequences::giveNextValues(RecordBytes record, bool keepNumber) const
{
    bool fits = true;
    for (const Sequence& sequence : sequences_) {
        const std::uint64_t next = std::uint64_t(sequence.highest) + 1;
        if (!sequence.field && !keepNumber) {
            fits = fits && next <= std::numeric_limits<std::int32_t>::max();
            positionOf(record) = RecordNumber(next);
        } else if (sequence.field && unsignedValue(*sequence.field, record) == 0) {
            fits = fits && setUnsignedValue(*sequence.field, record, next);
        }
    }
    return fits;
}

void Sequences::raise(std::span<const std::uint8_t> record)
{
    for (Sequence& sequence : sequences_)
        sequence.raiseTo(sequence.field ? unsignedValue(*sequence.field, record)
                                        : numberOf(record));
}

void Sequences::continueFrom(const Sequences& other)
{
    for (Sequence& sequence : sequences_) {
        for (const Sequence& earlier : other.sequences_) {
            if (earlier.name() == sequence.name())
                sequence.raiseTo(earlier.highest);
        }
    }
}

} // namespace ravo
