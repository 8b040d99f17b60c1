// What the records generated from a schema are made of, besides their description in the
// dictionary: field numberings, and notes for screens and SQL. See data/schema/README.md.
#pragma once

#include "core/database/dictionary.h"
#include "core/runtime/stored_types.h"
#include "core/runtime/value_ref.h"

#include <array>
#include <cstring>
#include <span>
#include <string_view>

namespace ravo {

template <typename T>
bool sameBytes(const T& a, const T& b)
{
    return std::memcmp(&a, &b, sizeof(T)) == 0;
}

// SVIDER for a record that may be in no file: the record number stays.
template <RecordLayout R>
void clearData(R& record)
{
    constexpr std::size_t head = sizeof(RecordPosition);
    std::memset(reinterpret_cast<Byte*>(&record) + head, 0, sizeof(R) - head);
}

struct NumberedField {
    Byte number;
    ValueRef::Type type;  // None for a number that is known but binds nothing
    std::uint16_t offset; // in the buffer
    std::uint16_t size;
};

// The numbers by which screens and report templates name the fields of a record.
class FieldNumbers {
public:
    // `fields` is sorted by number.
    constexpr explicit FieldNumbers(std::span<const NumberedField> fields) : fields_(fields) {}

    std::span<const NumberedField> fields() const { return fields_; }
    // Null for an unknown number.
    const NumberedField* find(int number) const;
    // Empty for an unknown number, or when the buffer is too short to hold the field.
    ValueRef bind(std::span<Byte> buffer, int number) const;

private:
    std::span<const NumberedField> fields_;
};

template <typename R>
struct Numbering : FieldNumbers {
    using FieldNumbers::FieldNumbers;

    ValueRef operator()(R& record, int number) const
    {
        return bind({reinterpret_cast<Byte*>(&record), sizeof record}, number);
    }
};

// One field of the dictionary in a buffer of its table.
ValueRef fieldValue(std::span<Byte> buffer, const FieldDescription& field);

// The records of a file that go to one of its SQL tables: those with these bytes.
struct SqlShare {
    struct Test {
        std::uint16_t offset = 0; // in the buffer; 0 for no test
        Byte value = 0;
    };

    std::string_view table;
    std::array<Test, 2> tests;
};

struct TableNotes {
    const TableDescription& table;
    std::span<const std::string_view> fieldTitles; // by field, in UTF-8; or none at all
    std::span<const int> selectiveIndexes; // loaded one value of their first field at a time
    std::span<const SqlShare> sqlShares;   // none when the file has one SQL table
    std::string_view library;              // of a program file
    std::string_view member;

    // Empty for a field that users never see.
    QString titleOf(const FieldDescription& field) const;
    // The share that takes this record; empty when none does.
    QString sqlTableOf(std::span<const Byte> buffer) const;
};

} // namespace ravo
