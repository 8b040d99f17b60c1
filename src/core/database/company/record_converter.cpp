#include "core/database/company/record_converter.h"

#include "core/database/keys.h"

#include <algorithm>
#include <cstring>

namespace ravo {

namespace {

enum class Nature { Integer, Real, Date, Text, Bytes };

Nature natureOf(const FieldDescription& field)
{
    using enum FieldType;
    switch (field.type) {
    case Code:
    case Integer:
    case EmployeeNumber:
    case Number:
        return field.count == 1 ? Nature::Integer : Nature::Bytes;
    case Single:
    case Real:
    case Amount:
        return Nature::Real;
    case Date:
    case Date14:
        return Nature::Date;
    case Characters:
        return Nature::Text;
    default:
        return isShortString(field.type) ? Nature::Text : Nature::Bytes;
    }
}

const FieldDescription* sourceOf(const FieldDescription& field, const TableDescription& from,
                                 const TableDescription& to)
{
    if (const FieldDescription* namesake = from.field(field.name))
        return namesake;
    const auto renamed = std::ranges::find_if(from.fields, [&](const FieldDescription& old) {
        return old.offset == field.offset && old.size == field.size && old.type == field.type &&
               !to.field(old.name);
    });
    return renamed == from.fields.end() ? nullptr : &*renamed;
}

void copyPrefix(RecordBytes from, RecordBytes to)
{
    std::memcpy(to.data(), from.data(), std::min(from.size(), to.size()));
}

void convertText(FieldType fromType, RecordBytes from, FieldType toType, RecordBytes to)
{
    if (isShortString(fromType))
        from = from.subspan(1, std::min<std::size_t>(from[0], from.size() - 1));
    if (!isShortString(toType)) {
        // A text that was never given stays zero; any other is padded with blanks.
        if (!from.empty() && from[0] != 0)
            std::ranges::fill(to, ' ');
        return copyPrefix(from, to);
    }
    while (!isShortString(fromType) && !from.empty() && (from.back() == ' ' || from.back() == 0))
        from = from.first(from.size() - 1);
    to[0] = std::uint8_t(std::min(from.size(), to.size() - 1));
    copyPrefix(from, to.subspan(1));
}

template <typename T>
T valueOf(RecordBytes bytes)
{
    T value{};
    std::memcpy(&value, bytes.data(), std::min(sizeof value, bytes.size()));
    return value;
}

double numberOf(Nature nature, RecordBytes bytes)
{
    if (nature == Nature::Integer)
        return valueOf<std::int32_t>(bytes);
    return bytes.size() == sizeof(float) ? valueOf<float>(bytes) : valueOf<double>(bytes);
}

void storeReal(double value, RecordBytes to)
{
    const float single = float(value);
    if (to.size() == sizeof single)
        std::memcpy(to.data(), &single, sizeof single);
    else if (to.size() == sizeof value)
        std::memcpy(to.data(), &value, sizeof value);
}

// `to` is zero-filled.
void convertField(const FieldDescription& old, RecordBytes from, const FieldDescription& field,
                  RecordBytes to)
{
    const Nature before = natureOf(old);
    const Nature after = natureOf(field);
    if (old.type == field.type && old.size == field.size)
        copyPrefix(from, to);
    else if (before == Nature::Text && after == Nature::Text)
        convertText(old.type, from, field.type, to);
    else if (after == Nature::Real && (before == Nature::Real || before == Nature::Integer))
        storeReal(numberOf(before, from), to);
    else if (before == after || before == Nature::Bytes || after == Nature::Bytes)
        copyPrefix(from, to);
}

} // namespace

RecordConverter::RecordConverter(const TableDescription& from, const TableDescription& to)
    : identical_(sameLayout(from, to))
{
    if (identical_)
        return;
    for (const FieldDescription& field : to.fields) {
        if (const FieldDescription* source = sourceOf(field, from, to))
            fields_.emplace_back(source, &field);
    }
}

void RecordConverter::convert(RecordBytes from, RecordBytes to) const
{
    if (identical_)
        return copyPrefix(from, to);
    std::ranges::fill(to, std::uint8_t(0));
    copyPrefix(from.first(sizeof(RecordPosition)), to);
    for (const auto& [old, field] : fields_) {
        convertField(*old, from.subspan(old->offset, old->size), *field,
                     to.subspan(field->offset, field->size));
    }
}

} // namespace ravo
