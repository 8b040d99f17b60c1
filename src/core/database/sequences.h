// The highest values that a table has ever given to its record numbers and to its counters.
#pragma once

#include "core/database/record_file.h"

#include <vector>

namespace ravo {

class Sequences {
public:
    struct Sequence {
        const FieldDescription* field = nullptr; // null for the record number
        std::uint32_t highest = 0;
        bool changed = false;

        std::string_view name() const { return field ? field->name : std::string_view(); }
        void raiseTo(std::uint32_t value);
    };

    explicit Sequences(const TableDescription& table);

    auto begin() { return sequences_.begin(); }
    auto end() { return sequences_.end(); }
    bool hasCounters() const { return sequences_.size() > 1; }

    // Fills the counters that are 0 and, unless it is to keep the one it has, the record's number.
    // False when a value does not fit its field.
    bool giveNextValues(RecordBytes record, bool keepNumber = false) const;
    // To call once the record is accepted.
    void raise(std::span<const std::uint8_t> record);
    // Goes on from the highest values that another copy of the table ever gave.
    void continueFrom(const Sequences& other);

private:
    std::vector<Sequence> sequences_;
};

} // namespace ravo
