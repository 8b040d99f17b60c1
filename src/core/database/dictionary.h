// The description of a database: its tables, their fields and their indexes.
//
// Instances are constant data, generated from data/schema/ together with one struct per table:
//
//     struct F_ENF {
//         RecordPosition NoEnreg;                    // always first
//         UInt16 SA_No_Salarie;                      // alignment-1 stored types only
//         ShortString<20> EN_Prenom;
//         static const TableDescription& table();    // always the same object
//     };                                             // sizeof(F_ENF) == table().bufferSize
#pragma once

#include <array>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>
#include <type_traits>

namespace ravo {

// Records are numbered from 1; 0 means "no record".
using RecordNumber = std::uint32_t;

// The head of every record buffer: the number of the record it holds, most significant byte first.
struct RecordPosition {
    std::array<std::uint8_t, 4> bytes{};

    constexpr RecordPosition& operator=(RecordNumber number)
    {
        bytes = {std::uint8_t(number >> 24), std::uint8_t(number >> 16), std::uint8_t(number >> 8),
                 std::uint8_t(number)};
        return *this;
    }
    constexpr operator RecordNumber() const
    {
        return RecordNumber(bytes[0]) << 24 | RecordNumber(bytes[1]) << 16 |
               RecordNumber(bytes[2]) << 8 | bytes[3];
    }
};

// The type decides how a field sorts in a key and which SQL column carries it. Numbers are
// little-endian in a record.
enum class FieldType : std::uint8_t {
    None = 0,
    Code = 1,       // integer of 1 or 2 bytes; unsigned in keys
    Integer = 2,    // integer of 4 bytes; unsigned in keys
    Date = 3,       // signed 16-bit day number
    Characters = 4, // text without a length byte; folded in keys
    Bytes = 5,      // taken as they are: flags, padding, areas with several layouts
    Single = 6,     // 4-byte real
    Real = 7,       // 8-byte real
    String = 8,     // length byte, then size - 1 characters; folded in keys
    Text9 = 9,      // Text9, Text10, Text17 and Text21 behave as Characters
    Text10 = 10,
    Raw11 = 11,    // Raw11 and Raw15 behave as Bytes
    String12 = 12, // String12 and String13 behave as String
    String13 = 13,
    Date14 = 14, // as Date
    Raw15 = 15,
    Operand = 16, // 12 bytes: a byte, the kind, then a code (kind 1) or a real
    Text17 = 17,
    EmployeeNumber = 18, // as Integer
    Number = 19,         // as Integer
    Amount = 20,         // as Real
    Text21 = 21,
};

constexpr bool isShortString(FieldType type)
{
    return type == FieldType::String || type == FieldType::String12 || type == FieldType::String13;
}

// One elementary field. Groups and arrays are flattened ("FP_Salaire_Taux01", "FP_Salaire_Taux02"),
// except that an array of single bytes stays one field. Fields never overlap, and their names are
// unique in their table: an upgrade carries values over by name.
struct FieldDescription {
    std::string_view name;
    FieldType type = FieldType::Bytes;
    std::uint16_t offset = 0; // in the buffer: the first field is at 4
    std::uint16_t size = 0;   // of the whole field, length byte included
    std::uint16_t count = 1;  // elements; above 1 only for an array of single bytes
    std::uint16_t group = 0;  // repetition (from 1) of the enclosing group; 0 outside groups
    bool counter = false;     // created as 0, it receives the table's next value
};

struct KeySegment {
    std::uint16_t field = 0; // position in TableDescription::fields, from 0
    bool descending = false;
};

struct IndexDescription {
    std::span<const KeySegment> segments;
    bool unique = false;
};

struct TableDescription {
    std::string_view name;        // "F_SAL"
    std::string_view title;       // "Salariés", in UTF-8
    std::string_view sqlTable;    // "T_SAL"; empty when the table has no SQL form
    std::string_view logicalName; // "RVO52A" for a file opened by name, else empty
    int structure = 0;            // ordinal in the dictionary, from 0
    int fileNumber = 0;           // program file number; 0 when it has none
    std::size_t bufferSize = 0;   // record position included
    std::span<const FieldDescription> fields;
    std::span<const IndexDescription> indexes; // index 1 is indexes[0]

    // The number that file sets know the table by.
    constexpr int number() const
    {
        return fileNumber != 0 ? fileNumber : firstStructureNumber + structure;
    }
    // Case is ignored. Null when there is no such field.
    const FieldDescription* field(std::string_view fieldName) const;

    // File number 1000 + n names structure n.
    static constexpr int firstStructureNumber = 1000;
};

// True when records and keys of one table are valid, byte for byte, in the other.
bool sameLayout(const TableDescription& a, const TableDescription& b);

// A keyed text that configures the database layer: "TIREX1", "FIC00 ", "FIC01A", "KQV10 ",
// "KQTF01". The text is UTF-8.
struct ConfigurationRecord {
    std::string_view key;
    std::string_view text;
};

constexpr std::uint32_t fileVersion(int major, int minor)
{
    return std::uint32_t(major) << 16 | std::uint32_t(minor);
}

struct Dictionary {
    std::string_view tag;      // type of the bases it describes: "VRD1", "DASU"
    int id = 0;                // the dictionary version I of a "TIREX" record: 1024
    std::uint32_t version = 0; // fileVersion() of the bases it creates
    std::span<const TableDescription* const> tables; // structure numbers may have gaps
    std::span<const ConfigurationRecord> configuration;

    // Each is null when there is no such table.
    const TableDescription* byStructure(int structure) const;
    const TableDescription* byNumber(int number) const;          // file number, or 1000 + structure
    const TableDescription* byName(std::string_view name) const; // name or logical name
};

// What a record buffer can hold: plain bytes that start with a RecordPosition.
template <typename R>
concept RecordLayout = std::is_trivially_copyable_v<R> && alignof(R) == 1 &&
                       sizeof(R) >= sizeof(RecordPosition);

// A record of a dictionary table.
template <typename R>
concept DictionaryRecord = RecordLayout<R> && requires
{
    {
        R::table()
        } -> std::same_as<const TableDescription&>;
};

} // namespace ravo
