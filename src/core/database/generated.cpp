// Lookups in the tables that are generated from a schema.
#include "core/database/generated.h"

#include <algorithm>

namespace ravo {
namespace {

ValueRef::Type valueType(const FieldDescription& field)
{
    using Type = ValueRef::Type;
    if (isShortString(field.type))
        return Type::ShortString;
    switch (field.type) {
    case FieldType::Code:
        return field.size == 1 ? Type::Byte : Type::Int16;
    case FieldType::EmployeeNumber:
    case FieldType::Number:
        return field.size == 2 ? Type::UInt16 : Type::Int32;
    case FieldType::Integer:
        return Type::Int32;
    case FieldType::Date:
    case FieldType::Date14:
        return Type::Day;
    case FieldType::Single:
        return Type::Real4;
    case FieldType::Real:
    case FieldType::Amount:
        return Type::Real;
    case FieldType::Operand:
        return Type::Operand;
    case FieldType::Characters:
        return Type::FixedText;
    default:
        return Type::Bytes;
    }
}

ValueRef valueAt(std::span<Byte> buffer, ValueRef::Type type, std::size_t offset, std::size_t size)
{
    if (type == ValueRef::Type::None || offset + size > buffer.size())
        return {};
    return {type, buffer.data() + offset, size};
}

} // namespace

const NumberedField* FieldNumbers::find(int number) const
{
    const auto field = std::ranges::lower_bound(fields_, number, {}, &NumberedField::number);
    return field != fields_.end() && field->number == number ? &*field : nullptr;
}

ValueRef FieldNumbers::bind(std::span<Byte> buffer, int number) const
{
    const NumberedField* field = find(number);
    return field ? valueAt(buffer, field->type, field->offset, field->size) : ValueRef();
}

ValueRef fieldValue(std::span<Byte> buffer, const FieldDescription& field)
{
    return valueAt(buffer, valueType(field), field.offset, field.size);
}

QString TableNotes::sqlTableOf(std::span<const Byte> buffer) const
{
    const auto passes = [buffer](const SqlShare::Test& test) {
        return test.offset == 0 || buffer[test.offset] == test.value;
    };
    for (const SqlShare& share : sqlShares) {
        if (std::ranges::all_of(share.tests, passes))
            return QString::fromLatin1(share.table.data(), qsizetype(share.table.size()));
    }
    return {};
}

QString TableNotes::titleOf(const FieldDescription& field) const
{
    const auto position = std::size_t(&field - table.fields.data());
    if (position >= fieldTitles.size())
        return {};
    return QString::fromUtf8(fieldTitles[position].data(), qsizetype(fieldTitles[position].size()));
}

} // namespace ravo
