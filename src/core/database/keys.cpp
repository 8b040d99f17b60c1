#include "core/database/keys.h"

#include "core/platform/code_pages.h"
#include "core/runtime/stored_types.h"
#include "core/runtime/text_forms.h"

#include <algorithm>
#include <cstring>

namespace ravo {

namespace {

using FoldingTable = std::array<std::uint8_t, 256>;

FoldingTable makeFoldingTable()
{
    FoldingTable table;
    for (int byte = 0; byte < 256; ++byte) {
        const char folded = toCp1252(foldCharacter(fromCp1252(char(byte))));
        // A capital that the code page lacks must not turn its letter into "?".
        table[byte] = std::uint8_t(folded == '?' ? byte : folded);
    }
    return table;
}

const FoldingTable& foldingTable()
{
    static const FoldingTable table = makeFoldingTable();
    return table;
}

void putFolded(const std::uint8_t* text, std::size_t size, std::uint8_t* key)
{
    const std::uint8_t* folded = foldingTable().data();
    for (std::size_t i = 0; i < size; ++i)
        key[i] = folded[text[i]];
}

void putReversed(const std::uint8_t* number, std::size_t size, std::uint8_t* key)
{
    for (std::size_t i = 0; i < size; ++i)
        key[i] = number[size - 1 - i];
}

void invert(std::uint8_t* key, std::size_t size)
{
    for (std::size_t i = 0; i < size; ++i)
        key[i] = std::uint8_t(~key[i]);
}

void putReal(const std::uint8_t* real, std::size_t size, std::uint8_t* key)
{
    putReversed(real, size, key);
    const bool negativeZero =
        key[0] == 0x80 && std::all_of(key + 1, key + size, [](auto byte) { return byte == 0; });
    if (key[0] & 0x80 && !negativeZero)
        invert(key, size);
    else
        key[0] |= 0x80;
}

void putOperand(const std::uint8_t* operand, std::size_t size, std::uint8_t* key)
{
    constexpr std::size_t head = 2;
    std::memcpy(key, operand, size);
    if (size > head && operand[1] == Operand::Code)
        putFolded(operand + head, size - head, key + head);
}

std::size_t segmentLength(const FieldDescription& field)
{
    return field.size - (isShortString(field.type) ? 1 : 0);
}

// `key` is zero-filled.
void putField(const FieldDescription& field, const std::uint8_t* value, std::uint8_t* key)
{
    using enum FieldType;
    switch (field.type) {
    case Code:
    case Integer:
    case EmployeeNumber:
    case Number:
        if (field.count > 1)
            break;
        return putReversed(value, field.size, key);
    case Date:
    case Date14:
        putReversed(value, field.size, key);
        key[0] ^= 0x80;
        return;
    case Single:
    case Real:
    case Amount:
        return putReal(value, field.size, key);
    case String:
    case String12:
    case String13:
        return putFolded(value + 1, std::min<std::size_t>(value[0], field.size - 1), key);
    case Characters:
    case Text9:
    case Text10:
    case Text17:
    case Text21:
        return putFolded(value, field.size, key);
    case Operand:
        return putOperand(value, field.size, key);
    default:
        break;
    }
    std::memcpy(key, value, field.size);
}

} // namespace

std::uint8_t foldKeyByte(std::uint8_t character)
{
    return foldingTable()[character];
}

std::size_t keyLength(const TableDescription& table, int index)
{
    std::size_t length = 0;
    for (const KeySegment segment : table.indexes[index - 1].segments)
        length += segmentLength(table.fields[segment.field]);
    return length;
}

void buildKey(const TableDescription& table, int index, std::span<const std::uint8_t> record,
              std::string& key)
{
    key.assign(keyLength(table, index), '\0');
    auto* out = reinterpret_cast<std::uint8_t*>(key.data());
    for (const KeySegment segment : table.indexes[index - 1].segments) {
        const FieldDescription& field = table.fields[segment.field];
        putField(field, record.data() + field.offset, out);
        if (segment.descending)
            invert(out, segmentLength(field));
        out += segmentLength(field);
    }
}

std::string keyOf(const TableDescription& table, int index, std::span<const std::uint8_t> record)
{
    std::string key;
    buildKey(table, index, record, key);
    return key;
}

void cutLongStrings(const TableDescription& table, std::span<std::uint8_t> record)
{
    for (const FieldDescription& field : table.fields) {
        if (isShortString(field.type) && record[field.offset] >= field.size)
            record[field.offset] = std::uint8_t(field.size - 1);
    }
}

std::uint32_t unsignedValue(const FieldDescription& field, std::span<const std::uint8_t> record)
{
    std::uint32_t value = 0;
    std::memcpy(&value, &record[field.offset], std::min<std::size_t>(field.size, sizeof value));
    return value;
}

bool setUnsignedValue(const FieldDescription& field, std::span<std::uint8_t> record,
                      std::uint64_t value)
{
    const std::size_t size = std::min<std::size_t>(field.size, sizeof(std::uint32_t));
    if (value >> 8 * size != 0)
        return false;
    std::memcpy(&record[field.offset], &value, size);
    return true;
}

} // namespace ravo
