// The structure that an own-format file carries: its fields, their stored form and its indexes.
//
// A record is stored so that plain byte comparison orders each field: numbers big-endian and
// shifted out of their sign, strings padded with zeros.
#pragma once

#include "core/database/record_file.h"

#include <memory>
#include <string>

namespace ravo::own {

class Structure {
public:
    // Null when the description is malformed.
    static std::unique_ptr<Structure> parse(std::string description);

    // The description of a dictionary table; empty when it is too large for the format.
    static std::string describe(const TableDescription& table);

    const std::string& description() const { return description_; }
    const TableDescription& table() const { return table_; }
    int storedLength() const { return storedLength_; }
    int recordNumberWidth() const { return recordNumberWidth_; }
    int indexCount() const { return int(indexes_.size()); }

    std::string toStored(std::span<const std::uint8_t> buffer) const;
    void fromStored(std::string_view image, RecordBytes buffer) const;

    // Index 0 lists the deleted records and has no key. An index keeps only the first keyLength()
    // bytes of a full key.
    std::string fullKey(int index, std::string_view image) const;
    int keyLength(int index) const { return index == 0 ? 0 : indexes_[index - 1].keyLength; }

    // This description with one more ascending index, on fields numbered from 1.
    std::string withIndex(std::span<const int> fieldNumbers) const;

private:
    struct Field {
        int kind = 0;
        int length = 0; // as stored
        int bufferOffset = 0;
        int storedOffset = 0;
    };
    struct Index {
        int keyLength = 0;
        std::vector<KeySegment> segments;
    };

    Structure() = default;
    bool readLayout();
    bool readElement(int& element, int depth);
    bool addField(int kind, int length);
    bool readIndexes();
    void buildTable();
    std::size_t indexCountOffset() const;

    std::string description_;
    std::vector<Field> fields_;
    std::vector<Index> indexes_;
    int recordNumberWidth_ = 0;
    int storedLength_ = 0;
    int bufferSize_ = sizeof(RecordPosition);

    std::vector<FieldDescription> fieldDescriptions_;
    std::vector<IndexDescription> indexDescriptions_;
    TableDescription table_;
};

} // namespace ravo::own
