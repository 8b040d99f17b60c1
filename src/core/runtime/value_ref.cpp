#include "core/runtime/value_ref.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace ravo {
namespace {

using Type = ValueRef::Type;

// Calls `use` with a zero of the C++ type behind a numeric type; answers `otherwise` for the rest.
template <typename Result, typename Use>
Result withNumberType(Type type, Result otherwise, Use use)
{
    switch (type) {
    case Type::Bool:
    case Type::Byte:
        return use(Byte{});
    case Type::Int8:
        return use(std::int8_t{});
    case Type::Int16:
    case Type::Day:
        return use(std::int16_t{});
    case Type::UInt16:
        return use(std::uint16_t{});
    case Type::Int32:
        return use(std::int32_t{});
    case Type::UInt32:
        return use(std::uint32_t{});
    case Type::Real4:
        return use(float{});
    case Type::Real:
        return use(double{});
    default:
        return otherwise;
    }
}

template <typename T>
double nearest(double value)
{
    return std::is_integral_v<T> ? std::round(value) : value;
}

} // namespace

int ValueRef::capacity() const
{
    switch (type_) {
    case Type::ShortString:
        return int(size_) - 1;
    case Type::FixedText:
        return int(size_);
    case Type::Text:
        return std::numeric_limits<int>::max();
    case Type::Operand:
        return sizeof Operand::data;
    default:
        return 0;
    }
}

double ValueRef::number() const
{
    if (const Operand* value = operand())
        return value->isCode() ? 0 : value->value();
    return withNumberType(type_, 0.0, [this](auto value) {
        std::memcpy(&value, address_, sizeof value);
        return double(value);
    });
}

long long ValueRef::integer() const
{
    return std::llround(number());
}

bool ValueRef::canHold(double value) const
{
    if (type_ == Type::Operand)
        return std::isfinite(value);
    return withNumberType(type_, false, [value]<typename T>(T) {
        return nearest<T>(value) >= double(std::numeric_limits<T>::lowest()) &&
               nearest<T>(value) <= double(std::numeric_limits<T>::max());
    });
}

bool ValueRef::setNumber(double value) const
{
    if (!canHold(value))
        return false;
    if (Operand* target = operand()) {
        target->setValue(value);
        return true;
    }
    if (type_ == Type::Bool)
        value = value != 0;
    return withNumberType(type_, false, [&]<typename T>(T) {
        const T stored = T(nearest<T>(value));
        std::memcpy(address_, &stored, sizeof stored);
        return true;
    });
}

QString ValueRef::text() const
{
    const char* characters = static_cast<const char*>(address_);
    switch (type_) {
    case Type::ShortString:
        return detail::loadText({characters + 1, std::min<std::size_t>(bytes()[0], size_ - 1)});
    case Type::FixedText: {
        const std::string_view all(characters, size_);
        return detail::loadText(all.substr(0, all.find_last_not_of({" \0", 2}) + 1));
    }
    case Type::Text:
        return *static_cast<const QString*>(address_);
    case Type::Operand:
        return operand()->isCode() ? operand()->code().text() : QString();
    default:
        return {};
    }
}

bool ValueRef::setText(QStringView text) const
{
    char* characters = static_cast<char*>(address_);
    switch (type_) {
    case Type::ShortString:
        bytes()[0] = Byte(detail::storeText(text, characters + 1, size_ - 1, 0));
        return true;
    case Type::FixedText:
        detail::storeText(text, characters, size_, ' ');
        return true;
    case Type::Text:
        *static_cast<QString*>(address_) = text.toString();
        return true;
    case Type::Operand:
        operand()->setCode(text.toString());
        return true;
    default:
        return false;
    }
}

bool ValueRef::testBit(int bit) const
{
    return bit >= 0 && std::size_t(bit / 8) < size_ && (bytes()[bit / 8] >> bit % 8 & 1);
}

void ValueRef::setBit(int bit, bool on) const
{
    if (bit < 0 || std::size_t(bit / 8) >= size_ || (type_ == Type::Bool && bit > 0))
        return;
    Byte& byte = bytes()[bit / 8];
    byte = Byte(on ? byte | 1 << bit % 8 : byte & ~(1 << bit % 8));
}

Operand* ValueRef::operand() const
{
    return type_ == Type::Operand ? static_cast<Operand*>(address_) : nullptr;
}

void ValueRef::clear() const
{
    if (type_ == Type::Text)
        setText({});
    else
        std::ranges::fill(bytes(), 0);
}

ValueCopy::ValueCopy(ValueRef source)
    : type_(source.type()), bytes_(static_cast<const char*>(source.address_), source.size_),
      text_(type_ == Type::Text ? source.text() : QString())
{
}

ValueRef ValueCopy::ref()
{
    if (type_ == Type::Text)
        return text_;
    return type_ == Type::None ? ValueRef() : ValueRef(type_, bytes_.data(), bytes_.size());
}

void ValueCopy::storeInto(ValueRef target) const
{
    if (target.type() != type_ || qsizetype(target.size_) != bytes_.size())
        return;
    if (type_ == Type::Text)
        target.setText(text_);
    else
        std::ranges::copy(bytes_, target.bytes().begin());
}

} // namespace ravo
