// The types of record fields. Each has alignment 1, is trivially copyable and starts as zero, so a
// struct made of them has exactly its stored layout and can be compared byte for byte.
#pragma once

#include <QString>

#include <bit>
#include <cstdint>
#include <cstring>
#include <string_view>

namespace ravo {

static_assert(std::endian::native == std::endian::little, "records are little-endian");

// A number at any address. It converts to and from T, so it reads like a plain T.
template <typename T>
class [[gnu::packed]] Stored {
public:
    using value_type = T;

    constexpr Stored() = default;
    constexpr Stored(T value) : value_(value) {}

    constexpr operator T() const { return value_; }
    constexpr T get() const { return value_; }

    constexpr Stored& operator+=(T other) { return *this = T(value_ + other); }
    constexpr Stored& operator-=(T other) { return *this = T(value_ - other); }
    constexpr Stored& operator*=(T other) { return *this = T(value_ * other); }
    constexpr Stored& operator|=(T other) { return *this = T(value_ | other); }
    constexpr Stored& operator&=(T other) { return *this = T(value_ & other); }
    constexpr Stored& operator++() { return *this += 1; }
    constexpr Stored& operator--() { return *this -= 1; }

private:
    T value_{};
};

using Byte = std::uint8_t;
using Int16 = Stored<std::int16_t>;
using UInt16 = Stored<std::uint16_t>;
using Int32 = Stored<std::int32_t>;
using UInt32 = Stored<std::uint32_t>;
using Real4 = Stored<float>;
using Real = Stored<double>;

// A date as a number of days: see dates.h. 0 is "no date".
using DayNumber = std::int16_t;

// A stored day number; a type of its own so that fields and prints know it for a date.
struct Day : Stored<DayNumber> {
    using Stored::Stored;
};

namespace detail {
// Writes `text` in code page 1252, cut to `capacity`, the rest filled. Answers the length.
std::size_t storeText(QStringView text, char* characters, std::size_t capacity, char fill);
QString loadText(std::string_view bytes);
} // namespace detail

// A length byte and up to N characters in code page 1252: N + 1 bytes. A longer text is cut, and
// the unused tail is always zero.
template <std::size_t N>
class ShortString {
    static_assert(N >= 1 && N <= 255);

public:
    static constexpr std::size_t capacity = N;

    constexpr ShortString() = default;
    ShortString(const QString& text) { assign(text); }
    ShortString(const char* utf8) { assign(QString::fromUtf8(utf8)); }
    template <std::size_t M>
    ShortString(const ShortString<M>& other)
    {
        assignBytes(other.bytes());
    }

    void assign(QStringView text) { length_ = Byte(detail::storeText(text, characters_, N, 0)); }
    void assignBytes(std::string_view bytes)
    {
        ShortString copy; // `bytes` may be our own
        copy.length_ = Byte(bytes.copy(copy.characters_, N));
        *this = copy;
    }
    void clear() { *this = ShortString(); }

    // The length byte comes from a file, so it is not trusted.
    std::size_t size() const { return length_ < N ? length_ : N; }
    bool isEmpty() const { return length_ == 0; }
    bool isBlank() const { return bytes().find_first_not_of(' ') == std::string_view::npos; }
    std::string_view bytes() const { return {characters_, size()}; }
    QString text() const { return detail::loadText(bytes()); }
    operator QString() const { return text(); }

    template <std::size_t M>
    bool operator==(const ShortString<M>& other) const
    {
        return bytes() == other.bytes();
    }
    bool operator==(const QString& other) const { return text() == other; }
    bool operator==(const char* utf8) const { return text() == QString::fromUtf8(utf8); }

private:
    Byte length_ = 0;
    char characters_[N] = {};
};

// N characters in code page 1252 with no length byte. Assigning pads with blanks; text() drops the
// trailing blanks and zeros.
template <std::size_t N>
class FixedText {
public:
    static constexpr std::size_t capacity = N;

    constexpr FixedText() = default;
    FixedText(const QString& text) { assign(text); }
    FixedText(const char* utf8) { assign(QString::fromUtf8(utf8)); }

    void assign(QStringView text, char fill = ' ')
    {
        detail::storeText(text, characters_, N, fill);
    }
    void assignBytes(std::string_view bytes, char fill = ' ')
    {
        FixedText copy; // `bytes` may be our own
        std::memset(copy.characters_, fill, N);
        bytes.copy(copy.characters_, N);
        *this = copy;
    }
    void clear() { *this = FixedText(); }

    std::string_view bytes() const { return {characters_, N}; }
    std::string_view trimmedBytes() const
    {
        return bytes().substr(0, bytes().find_last_not_of(std::string_view(" \0", 2)) + 1);
    }
    bool isBlank() const { return trimmedBytes().empty(); }
    QString text() const { return detail::loadText(trimmedBytes()); }
    char& operator[](std::size_t index) { return characters_[index]; }
    char operator[](std::size_t index) const { return characters_[index]; }

    bool operator==(const FixedText& other) const { return trimmedBytes() == other.trimmedBytes(); }

private:
    char characters_[N] = {};
};

// A set of small numbers in N bytes: member i is bit i % 8 of byte i / 8.
template <std::size_t N>
struct BitSet {
    static constexpr int capacity = 8 * N;

    Byte bytes[N] = {};

    constexpr bool test(int member) const
    {
        return member >= 0 && member < capacity && (bytes[member / 8] >> member % 8 & 1);
    }
    constexpr void set(int member, bool present = true)
    {
        if (member < 0 || member >= capacity)
            return;
        const int bit = 1 << member % 8;
        bytes[member / 8] = Byte(present ? bytes[member / 8] | bit : bytes[member / 8] & ~bit);
    }
    constexpr bool isEmpty() const { return *this == BitSet(); }
    constexpr bool operator==(const BitSet&) const = default;
};

// The 12-byte operand of items, constants and payslip lines: a literal, or the code of a constant.
struct Operand {
    static constexpr Byte Literal = 0;
    static constexpr Byte Code = 1;
    static constexpr Byte Entered = 0x80; // in `flags`: the value was given here

    Byte flags = 0;
    Byte kind = Literal;
    char data[10] = {}; // an 8-byte real, or 10 characters

    static Operand ofValue(double value, Byte flags = 0);
    static Operand ofCode(QStringView code, Byte flags = 0);

    bool isCode() const { return kind == Code; }
    bool isEntered() const { return flags & Entered; }
    bool isTyped() const { return isEntered() && !isCode(); } // a number given here

    double value() const
    {
        double real;
        std::memcpy(&real, data, sizeof real);
        return real;
    }
    FixedText<10> code() const { return std::bit_cast<FixedText<10>>(data); }

    // Both leave the flags alone.
    void setValue(double value);
    void setCode(const FixedText<10>& code);

    bool operator==(const Operand&) const = default;
};

static_assert(alignof(Real) == 1 && alignof(Day) == 1 && sizeof(Operand) == 12);

} // namespace ravo
