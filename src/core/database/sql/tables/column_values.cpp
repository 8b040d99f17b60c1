#include "core/database/sql/tables/column_values.h"

#include "core/platform/code_pages.h"
#include "core/runtime/dates.h"
#include "core/runtime/stored_types.h"

#include <algorithm>
#include <cstring>
#include <limits>

namespace ravo {

namespace {

// No server keeps a zero byte in a text. The code page lacks this character, so it is free.
constexpr QChar zeroByte = u'\u2400';

template <typename T>
T load(const std::uint8_t* bytes)
{
    T value;
    std::memcpy(&value, bytes, sizeof value);
    return value;
}

template <typename T>
bool store(std::uint8_t* bytes, T value)
{
    std::memcpy(bytes, &value, sizeof value);
    return true;
}

ColumnType columnType(const FieldDescription& field)
{
    using enum FieldType;
    switch (field.type) {
    case Code:
    case Integer:
    case EmployeeNumber:
    case Number:
        if (field.count > 1)
            return ColumnType::Binary;
        return field.size == 1 || field.type == Code ? ColumnType::SmallInteger
                                                     : ColumnType::Integer;
    case Date:
    case Date14:
        return ColumnType::Date;
    case Single:
    case Real:
    case Amount:
        return ColumnType::Real;
    case Characters:
    case Text9:
    case Text10:
    case Text17:
    case Text21:
        return ColumnType::Text;
    default:
        return isShortString(field.type) ? ColumnType::Text : ColumnType::Binary;
    }
}

std::string_view withoutFinalZeros(const std::uint8_t* bytes, std::size_t size)
{
    const std::string_view all(reinterpret_cast<const char*>(bytes), size);
    return all.substr(0, all.find_last_not_of('\0') + 1);
}

// The real of an operand is stored with its most significant byte first.
void swapOperand(std::uint8_t* operand)
{
    constexpr int head = 2;
    if (operand[1] != Operand::Code)
        std::reverse(operand + head, operand + head + sizeof(double));
}

QDate dayZero()
{
    static const QDate date(1979, 12, 31);
    return date;
}

int integerOf(const FieldDescription& field, const std::uint8_t* bytes)
{
    if (field.size != 2)
        return field.size == 1 ? *bytes : load<std::int32_t>(bytes);
    return field.type == FieldType::Code ? load<std::int16_t>(bytes) : load<std::uint16_t>(bytes);
}

QString textOf(const FieldDescription& field, const std::uint8_t* bytes)
{
    const std::string_view text = isShortString(field.type)
                                      ? std::string_view(reinterpret_cast<const char*>(bytes + 1),
                                                         std::min<int>(bytes[0], field.size - 1))
                                      : withoutFinalZeros(bytes, field.size);
    return fromCp1252(text).replace(QChar(0), zeroByte);
}

QByteArray binaryOf(const FieldDescription& field, const std::uint8_t* bytes)
{
    if (field.type != FieldType::Operand)
        return QByteArrayView(withoutFinalZeros(bytes, field.size)).toByteArray();
    QByteArray operand(reinterpret_cast<const char*>(bytes), field.size);
    swapOperand(reinterpret_cast<std::uint8_t*>(operand.data()));
    return operand;
}

bool storeInteger(const FieldDescription& field, const QVariant& value, std::uint8_t* bytes)
{
    bool isNumber = false;
    const qint64 number = value.toLongLong(&isNumber);
    const qint64 span = qint64(1) << 8 * field.size;
    if (!isNumber || number < -span / 2 || number >= span)
        return false;
    std::memcpy(bytes, &number, field.size);
    return true;
}

bool storeDate(QDate date, std::uint8_t* bytes)
{
    const qint64 rank = dayZero().daysTo(date);
    // The last test is for the one day whose number stands for another.
    return date.isValid() && std::in_range<DayNumber>(rank) && rank != Jour31Decembre1979 &&
           store(bytes, rank == 0 ? Jour31Decembre1979 : DayNumber(rank));
}

bool storeReal(const FieldDescription& field, const QVariant& value, std::uint8_t* bytes)
{
    bool isNumber = false;
    const double real = value.toDouble(&isNumber);
    return isNumber && (field.size == sizeof real ? store(bytes, real) : store(bytes, float(real)));
}

bool storeText(const FieldDescription& field, QString text, std::uint8_t* bytes)
{
    const bool counted = isShortString(field.type);
    const QByteArray characters =
        toCp1252(text.replace(zeroByte, QChar(0))).left(field.size - counted);
    if (counted)
        *bytes++ = std::uint8_t(characters.size());
    std::ranges::copy(characters, bytes);
    return true;
}

bool storeBinary(const FieldDescription& field, const QByteArray& binary, std::uint8_t* bytes)
{
    std::memcpy(bytes, binary.constData(), std::min<std::size_t>(binary.size(), field.size));
    if (field.type == FieldType::Operand)
        swapOperand(bytes);
    return true;
}

} // namespace

SqlColumn columnFor(const FieldDescription& field, const QString& name)
{
    return {name, columnType(field), field.size - isShortString(field.type)};
}

QVariant ConvertFieldKQAtoSQL(const FieldDescription& field, ColumnType type, RecordView record)
{
    const std::uint8_t* bytes = &record[field.offset];
    switch (type) {
    case ColumnType::Date:
        if (const auto day = load<DayNumber>(bytes))
            return dayZero().addDays(dayRank(day));
        return QVariant(QMetaType::fromType<QDate>());
    case ColumnType::Real:
        return field.size == sizeof(double) ? load<double>(bytes) : double(load<float>(bytes));
    case ColumnType::Text:
        return textOf(field, bytes);
    case ColumnType::Binary:
        return binaryOf(field, bytes);
    default:
        return integerOf(field, bytes);
    }
}

bool ConvertFieldSQLtoKQA(const FieldDescription& field, ColumnType type, const QVariant& value,
                          RecordBytes record)
{
    if (value.isNull())
        return true;
    std::uint8_t* bytes = &record[field.offset];
    switch (type) {
    case ColumnType::Date:
        return storeDate(value.toDate(), bytes);
    case ColumnType::Real:
        return storeReal(field, value, bytes);
    case ColumnType::Text:
        return storeText(field, value.toString(), bytes);
    case ColumnType::Binary:
        return storeBinary(field, value.toByteArray(), bytes);
    default:
        return storeInteger(field, value, bytes);
    }
}

} // namespace ravo
