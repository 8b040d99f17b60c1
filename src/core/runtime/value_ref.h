// A typed reference to a value that someone else owns: a record field or a member of a screen's
// context. Binders answer one; fields, lists, prints and imports read and write through it.
#pragma once

#include "core/runtime/stored_types.h"

#include <QByteArray>

#include <array>
#include <span>
#include <type_traits>

namespace ravo {

class ValueRef {
public:
    enum class Type : Byte {
        None,
        Bool,
        Byte,
        Int8,
        Int16,
        UInt16,
        Int32,
        UInt32,
        Real4,
        Real,
        Day,
        ShortString,
        FixedText,
        Text, // a QString, outside records
        Operand,
        Bytes, // sets and raw bytes
    };

    // Bound to nothing: reads give zero or empty, writes are refused.
    constexpr ValueRef() = default;

    // For generated tables; `size` is the storage in bytes.
    constexpr ValueRef(Type type, void* address, std::size_t size)
        : address_(address), size_(std::uint32_t(size)), type_(type)
    {
    }

    template <typename T>
    requires std::is_arithmetic_v<T> || std::is_enum_v<T> ValueRef(T& value)
        : ValueRef(numberType<T>(), &value, sizeof value)
    {
    }
    template <typename T>
    ValueRef(Stored<T>& value) : ValueRef(numberType<T>(), &value, sizeof value)
    {
    }
    template <std::size_t N>
    ValueRef(ShortString<N>& value) : ValueRef(Type::ShortString, &value, sizeof value)
    {
    }
    template <std::size_t N>
    ValueRef(FixedText<N>& value) : ValueRef(Type::FixedText, &value, N)
    {
    }
    template <std::size_t N>
    ValueRef(BitSet<N>& value) : ValueRef(Type::Bytes, &value, N)
    {
    }
    template <std::size_t N>
    ValueRef(std::array<Byte, N>& value) : ValueRef(Type::Bytes, &value, N)
    {
    }
    ValueRef(Day& value) : ValueRef(Type::Day, &value, sizeof value) {}
    ValueRef(Operand& value) : ValueRef(Type::Operand, &value, sizeof value) {}
    ValueRef(QString& value) : ValueRef(Type::Text, &value, 0) {}

    explicit operator bool() const { return type_ != Type::None; }
    bool operator==(const ValueRef&) const = default; // the same place, not the same value

    Type type() const { return type_; }
    bool isInteger() const { return type_ >= Type::Bool && type_ <= Type::UInt32; }
    bool isReal() const { return type_ == Type::Real4 || type_ == Type::Real; }
    bool isText() const { return type_ >= Type::ShortString && type_ <= Type::Text; }

    // The most characters that a text can hold.
    int capacity() const;

    // Numbers, day numbers and literal operands; 0 for the rest. integer() rounds.
    double number() const;
    long long integer() const;
    bool canHold(double value) const;
    // False, and nothing changes, when the value does not fit. An integer takes the nearest.
    bool setNumber(double value) const;

    // Texts and the code of an operand; empty for the rest. A longer text is cut.
    QString text() const;
    bool setText(QStringView text) const;

    // Members of a set, or bits of an integer.
    bool testBit(int bit) const;
    void setBit(int bit, bool on) const;

    Operand* operand() const;

    // The storage itself; empty for a QString.
    std::span<Byte> bytes() const { return {static_cast<Byte*>(address_), size_}; }

    void clear() const;

private:
    template <typename T>
    static constexpr Type numberType()
    {
        static_assert(!std::is_const_v<T>, "a reference may be written through");
        if constexpr (std::is_enum_v<T>) {
            return numberType<std::underlying_type_t<T>>();
        } else if constexpr (std::is_same_v<T, bool>) {
            return Type::Bool;
        } else if constexpr (std::is_floating_point_v<T>) {
            return sizeof(T) == 4 ? Type::Real4 : Type::Real;
        } else {
            static_assert(sizeof(T) <= 4);
            if (sizeof(T) == 1)
                return std::is_same_v<T, std::int8_t> ? Type::Int8 : Type::Byte;
            if (sizeof(T) == 2)
                return std::is_signed_v<T> ? Type::Int16 : Type::UInt16;
            return std::is_signed_v<T> ? Type::Int32 : Type::UInt32;
        }
    }

    void* address_ = nullptr;
    std::uint32_t size_ = 0;
    Type type_ = Type::None;

    friend class ValueCopy;
};

// An owned copy of a referenced value, of the same type: what a field edits before it is accepted.
class ValueCopy {
public:
    ValueCopy() = default;
    explicit ValueCopy(ValueRef source);

    ValueRef ref();

    // `target` has the type and size of the source; otherwise nothing is stored.
    void storeInto(ValueRef target) const;

    bool operator==(const ValueCopy&) const = default;

private:
    ValueRef::Type type_ = ValueRef::Type::None;
    QByteArray bytes_;
    QString text_;
};

} // namespace ravo
