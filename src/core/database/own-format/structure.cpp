#include "core/database/own-format/structure.h"

#include "core/database/keys.h"
#include "core/database/own-format/big_endian.h"

#include <algorithm>
#include <cstring>

namespace ravo::own {
namespace {

enum Kind {
    GroupStart = 0,
    Repeat = 1,
    Raw = 2,
    String = 3,
    Word = 4,
    Long = 5,
    Characters = 6,
    Signed = 8,
    GroupEnd = 9,
    Unstored = 10,
    Single = 11,
    Double = 12,
};

constexpr int headSize = 3;
constexpr int nameSize = 8;
constexpr int elementSize = nameSize + 2;
constexpr int indexHeadSize = 6;
constexpr int segmentSize = 3;
constexpr int maxByte = 255;
constexpr int maxIndexes = 63;
constexpr int maxDepth = 8;
constexpr int maxBufferSize = 32767;
constexpr int numberWidth = 3;
constexpr int longestKey = 200; // leaves at least four entries on a page

int bufferSizeOf(int kind, int length)
{
    if (kind == String)
        return length + 1;
    if (kind == Word || kind == Long)
        return length <= 2 ? 2 : 4;
    return length;
}

bool suitsKind(int kind, int length)
{
    switch (kind) {
    case Word:
    case Long:
        return length >= 1 && length <= 4;
    case Signed:
        return length == 2;
    case Single:
        return length == 4;
    case Double:
        return length == 8;
    default:
        return length >= 1 && kind <= Double;
    }
}

bool isNumber(int kind)
{
    return kind == Word || kind == Long || kind == Signed || kind == Single || kind == Double;
}

void invert(std::span<char> bytes)
{
    for (char& byte : bytes)
        byte = char(~byte);
}

// Makes the bytes of a big-endian signed number sort like the number, or undoes that.
void shiftSign(int kind, std::span<char> number, bool storing)
{
    const bool negative = bool(number[0] & 0x80) == storing;
    if ((kind == Single || kind == Double) && negative)
        invert(number);
    else if (kind != Word && kind != Long)
        number[0] = char(number[0] ^ 0x80);
}

Kind kindOf(const FieldDescription& field)
{
    if (isShortString(field.type))
        return String;
    if (field.count > 1 && field.type != FieldType::Characters)
        return Raw;
    switch (field.type) {
    case FieldType::Code:
    case FieldType::Integer:
    case FieldType::EmployeeNumber:
    case FieldType::Number:
        return field.size == 2 ? Word : field.size == 4 ? Long : Raw;
    case FieldType::Date:
    case FieldType::Date14:
        return Signed;
    case FieldType::Single:
        return Single;
    case FieldType::Real:
    case FieldType::Amount:
        return Double;
    case FieldType::Characters:
    case FieldType::Text9:
    case FieldType::Text10:
    case FieldType::Text17:
    case FieldType::Text21:
        return Characters;
    default:
        return Raw;
    }
}

FieldType typeOf(int kind, int bufferSize)
{
    switch (kind) {
    case String:
        return FieldType::String;
    case Word:
    case Long:
        return bufferSize == 2 ? FieldType::Code : FieldType::Integer;
    case Characters:
        return FieldType::Characters;
    case Signed:
        return FieldType::Date;
    case Single:
        return FieldType::Single;
    case Double:
        return FieldType::Real;
    default:
        return FieldType::Bytes;
    }
}

std::string element(std::string_view name, int kind, int value)
{
    std::string bytes(name.substr(0, nameSize));
    bytes.resize(nameSize);
    return bytes + char(kind) + char(value);
}

struct StoredField {
    std::string_view name;
    Kind kind;
    int length;
};

void appendField(std::vector<StoredField>& fields, std::string_view name, Kind kind, int length)
{
    for (; length > 0; length -= maxByte)
        fields.push_back({name, kind, std::min(length, maxByte)});
}

std::string layoutOf(const TableDescription& table, const std::vector<StoredField>& fields)
{
    std::string layout = element(table.name, GroupStart, 0) + element("NoEnreg", Long, numberWidth);
    for (std::size_t first = 0, end; first < fields.size(); first = end) {
        const auto& [name, kind, length] = fields[first];
        for (end = first + 1; end < fields.size() && end - first < maxByte; ++end) {
            if (fields[end].kind != kind || fields[end].length != length)
                break;
        }
        if (end - first > 1)
            layout += element(name, Repeat, int(end - first));
        layout += element(name, kind, length);
    }
    return layout + element({}, GroupEnd, 0);
}

std::string indexElement(int keyLength, std::span<const KeySegment> segments)
{
    std::string bytes(4, '\0');
    bytes += {char(std::min(keyLength, longestKey)), char(segments.size())};
    for (const KeySegment& segment : segments)
        bytes += bigEndian(segment.field + 1, 2) + char(segment.descending);
    return bytes;
}

} // namespace

std::string Structure::describe(const TableDescription& table)
{
    std::vector<StoredField> fields;
    std::vector<std::uint16_t> storedNumbers; // of each field of the table
    int offset = sizeof(RecordPosition);
    for (const FieldDescription& field : table.fields) {
        appendField(fields, {}, Raw, field.offset - offset);
        storedNumbers.push_back(std::uint16_t(fields.size()));
        const Kind kind = kindOf(field);
        appendField(fields, field.name, kind, field.size - (kind == String));
        offset = field.offset + field.size;
    }
    appendField(fields, {}, Raw, int(table.bufferSize) - offset);

    const std::string layout = layoutOf(table, fields);
    if (layout.size() > maxByte * elementSize)
        return {};
    std::string description = char(layout.size() / elementSize) + bigEndian(fields.size() + 1, 2) +
                              layout + char(table.indexes.size());
    for (const IndexDescription& index : table.indexes) {
        std::vector<KeySegment> segments;
        int keyLength = 0;
        for (const KeySegment& segment : index.segments) {
            segments.push_back({storedNumbers[segment.field], segment.descending});
            keyLength += fields[segments.back().field].length;
        }
        description += indexElement(keyLength, segments);
    }
    return description;
}

std::string Structure::withIndex(std::span<const int> fieldNumbers) const
{
    std::vector<KeySegment> segments;
    int keyLength = 0;
    for (const int number : fieldNumbers) {
        if (number < 1 || number > std::ssize(fields_))
            return {};
        segments.push_back({std::uint16_t(number - 1)});
        keyLength += fields_[number - 1].length;
    }
    std::string description = description_ + indexElement(keyLength, segments);
    ++description[indexCountOffset()];
    return description;
}

std::unique_ptr<Structure> Structure::parse(std::string description)
{
    std::unique_ptr<Structure> structure(new Structure);
    structure->description_ = std::move(description);
    if (!structure->readLayout() || !structure->readIndexes())
        return nullptr;
    structure->buildTable();
    return structure;
}

std::size_t Structure::indexCountOffset() const
{
    return headSize + numberAt(description_, 0, 1) * elementSize;
}

bool Structure::readLayout()
{
    int element = 0;
    return indexCountOffset() < description_.size() && readElement(element, 0) &&
           !fields_.empty() && fields_.size() + 1 == numberAt(description_, 1, 2);
}

bool Structure::readElement(int& element, int depth)
{
    const auto byteOf = [&](int number, int position) {
        const std::size_t offset = headSize + number * elementSize + position;
        return offset < indexCountOffset() ? int(numberAt(description_, offset, 1)) : -1;
    };
    const int kind = byteOf(element, nameSize);
    const int value = byteOf(element, nameSize + 1);
    const int following = ++element;
    if (kind < 0 || kind == GroupEnd || depth > maxDepth)
        return false;
    if (kind == GroupStart) {
        while (byteOf(element, nameSize) != GroupEnd) {
            if (!readElement(element, depth + 1))
                return false;
        }
        return ++element > following + 1;
    }
    if (kind != Repeat)
        return addField(kind, value);
    for (int count = 0; count < value; ++count) {
        element = following;
        if (!readElement(element, depth + 1))
            return false;
    }
    return value > 0;
}

bool Structure::addField(int kind, int length)
{
    if (recordNumberWidth_ == 0) {
        recordNumberWidth_ = length;
        return length >= 1 && length <= 4;
    }
    fields_.push_back({kind, length, bufferSize_, storedLength_});
    bufferSize_ += bufferSizeOf(kind, length);
    storedLength_ += length;
    return suitsKind(kind, length) && bufferSize_ <= maxBufferSize;
}

bool Structure::readIndexes()
{
    std::size_t offset = indexCountOffset();
    const int count = int(numberAt(description_, offset++, 1));
    for (int number = 0; number < count; ++number) {
        if (offset + indexHeadSize > description_.size())
            return false;
        Index& index = indexes_.emplace_back(Index{int(numberAt(description_, offset + 4, 1))});
        const std::size_t segments = numberAt(description_, offset + 5, 1);
        offset += indexHeadSize;
        if (offset + segments * segmentSize > description_.size())
            return false;
        for (std::size_t i = 0; i < segments; ++i, offset += segmentSize) {
            const std::size_t field = numberAt(description_, offset, 2);
            if (field < 1 || field > fields_.size())
                return false;
            index.segments.push_back({std::uint16_t(field - 1), description_[offset + 2] != 0});
        }
    }
    description_.resize(offset);
    return count <= maxIndexes;
}

void Structure::buildTable()
{
    for (const Field& field : fields_) {
        const int size = bufferSizeOf(field.kind, field.length);
        fieldDescriptions_.push_back({.type = typeOf(field.kind, size),
                                      .offset = std::uint16_t(field.bufferOffset),
                                      .size = std::uint16_t(size)});
    }
    for (const Index& index : indexes_)
        indexDescriptions_.push_back({index.segments});
    const std::string_view name = std::string_view(description_).substr(headSize, nameSize);
    table_ = {.name = name.substr(0, name.find('\0')),
              .bufferSize = std::size_t(bufferSize_),
              .fields = fieldDescriptions_,
              .indexes = indexDescriptions_};
}

std::string Structure::toStored(std::span<const std::uint8_t> buffer) const
{
    std::string image(storedLength_, '\0');
    for (const Field& field : fields_) {
        const std::uint8_t* value = &buffer[field.bufferOffset];
        const std::span<char> stored(&image[field.storedOffset], field.length);
        if (field.kind == String) {
            std::copy_n(value + 1, std::min<int>(*value, field.length), stored.begin());
        } else if (isNumber(field.kind)) {
            std::reverse_copy(value, value + field.length, stored.begin());
            shiftSign(field.kind, stored, true);
        } else if (field.kind != Unstored) {
            std::copy_n(value, field.length, stored.begin());
        }
    }
    return image;
}

void Structure::fromStored(std::string_view image, RecordBytes buffer) const
{
    std::ranges::fill(buffer.subspan(sizeof(RecordPosition)), 0);
    for (const Field& field : fields_) {
        std::uint8_t* value = &buffer[field.bufferOffset];
        std::string stored(image.substr(field.storedOffset, field.length));
        if (field.kind == String) {
            stored.resize(std::strlen(stored.c_str()));
            *value++ = std::uint8_t(stored.size());
        } else if (isNumber(field.kind)) {
            shiftSign(field.kind, stored, false);
            std::ranges::reverse(stored);
        }
        std::ranges::copy(stored, value);
    }
}

std::string Structure::fullKey(int index, std::string_view image) const
{
    std::string key;
    if (index == 0)
        return key;
    for (const KeySegment& segment : indexes_[index - 1].segments) {
        const Field& field = fields_[segment.field];
        key += image.substr(field.storedOffset, field.length);
        const auto added = std::span(key).last(field.length);
        if (field.kind == String || field.kind == Characters)
            std::ranges::transform(added, added.begin(), foldKeyByte);
        if (segment.descending)
            invert(added);
    }
    return key;
}

} // namespace ravo::own
