// The 25 bytes that follow "@" on a mask line: a field to print, or a control of the interpreter.
#pragma once

#include <QByteArrayView>
#include <QtEndian>

#include <algorithm>
#include <array>
#include <cstdint>
#include <string_view>

namespace ravo {

constexpr int MaskLevels = 16;
constexpr int MaskBlocks = 64;
constexpr int MaskLineLimit = 133;
// A line of this length is text even when it starts with "@".
constexpr int MaskTextOnlyLength = 65;

// Any other value of the kind byte is a field type.
enum class MaskKind : char {
    Level = ' ',
    Blocks = '!',
    Repeat = '"',
    System = '#',
    Enter = '%',
    Call = '&',
    Page = '\'',
    Once = 'Z',
};

enum class MaskStep : std::uint8_t { Begin, Item, End };

// When an item of the repeat section, which follows a level's blocks, is printed.
enum class RepeatWhen : std::uint8_t { Always, PageBreaks, LevelEnded, BlockOverflows };

// Codes of the "#" lines that are not system fields.
namespace mask_code {
constexpr std::string_view FormEnd = "UY";
constexpr std::string_view SheetPrefix = "FP";
// What is printed between these two becomes one text: one cell, or one graphic object.
constexpr std::string_view CellBegin = "CB";
constexpr std::string_view CellEnd = "CE";
// Between two cells of a row, for a plain file, which has nothing else to part them.
constexpr std::string_view NextCell = "CN";
// The line's trailing text, for a text that would otherwise read as a command.
constexpr std::string_view Literal = "CT";
// After the last control: the names that fields have instead of numbers, one on each such line.
constexpr std::string_view FieldName = "NF";
} // namespace mask_code

namespace mask_flag {
constexpr std::uint8_t Buffered = 0x02;
constexpr std::uint8_t InCell = 0x10; // a field alone in its cell of a sheet
constexpr std::uint8_t AbsolutePosition = 0x40;
constexpr std::uint8_t BlankWhenZero = 0x80;
} // namespace mask_flag

// The field types that masks print.
enum class PrintedType : std::uint8_t {
    None = 0,
    FixedText = 1,
    Text = 2,
    Byte = 3,
    Int16 = 4,
    UInt16 = 5,
    Int32 = 6,
    Real48 = 7,
    Single = 8,
    Real = 9,
    Extended = 10,
    YesNo = 11,
    Choice = 12,
    Date = 13,
    Set = 14,
    MaskedFixedText = 23,
    MaskedText = 24,
    Constant = 25,
    Time = 30,
    Memo = 40,
};

// Numbers and texts code their alignment differently.
enum class NumberAlignment : std::uint8_t { Right, Left, Centre };
enum class TextAlignment : std::uint8_t { Left = 0, Centre = 2, Right = 3 };

struct MaskDescriptor {
    static constexpr int Size = 25;

    // Several names share an offset: its meaning depends on the kind.
    enum Offset {
        Height = 0,
        Width = 2,
        Lines = 2,
        Code = 4,
        CodeLetter = 5,
        NameRank = 6, // among the mask's field names, from 1
        FieldNumber = 6,
        Flags = 8,
        Kind = 9,
        Step = 10,
        CodeTable = 10,
        Level = 11,
        DateDisplay = 11,
        Number = 12, // block, repeat key, entered level or page action
        Decimals = 12,
        DateLayout = 12,
        RepeatKey = 13,
        When = 13,
        RepeatsHeading = 13,
        AbsoluteHeight = 14,
        Sign = 14,
        ConstantDecimals = 14,
        HasHeight = 15,
        Thousands = 15,
        LetterCase = 15,
        ConstantSign = 15,
        Alignment = 16,
        ConstantThousands = 16,
        File = 17,
        Field = 18,
        Position = 19,
        Handler = 23,
        KeptRoom = 23, // block item: twips that must stay free below it
    };

    std::array<std::uint8_t, Size> bytes{};

    static MaskDescriptor from(QByteArrayView raw)
    {
        MaskDescriptor descriptor;
        std::copy_n(raw.data(), std::min<qsizetype>(raw.size(), Size), descriptor.bytes.begin());
        return descriptor;
    }

    static MaskDescriptor control(MaskKind kind, MaskStep step, int level)
    {
        MaskDescriptor descriptor;
        descriptor.set(Kind, kind).set(Step, step).set(Level, level);
        return descriptor;
    }

    static MaskDescriptor system(std::string_view code, int width = 0)
    {
        MaskDescriptor descriptor;
        descriptor.set(Kind, MaskKind::System).setCode(code).set(Width, width);
        return descriptor;
    }

    int operator[](Offset offset) const { return bytes[offset]; }
    int word(Offset offset) const { return qFromLittleEndian<quint16>(&bytes[offset]); }
    int int32(Offset offset) const { return qFromLittleEndian<qint32>(&bytes[offset]); }

    MaskKind kind() const { return MaskKind(bytes[Kind]); }
    PrintedType type() const { return PrintedType(bytes[Kind]); }
    MaskStep step() const { return MaskStep(bytes[Step]); }
    bool hasFlag(std::uint8_t flag) const { return bytes[Flags] & flag; }
    std::string_view code() const { return {reinterpret_cast<const char*>(&bytes[Code]), 2}; }
    QByteArrayView raw() const { return {bytes.data(), Size}; }

    bool operator==(const MaskDescriptor&) const = default;

    template <typename Value>
    MaskDescriptor& set(Offset offset, Value value)
    {
        bytes[offset] = std::uint8_t(value);
        return *this;
    }
    MaskDescriptor& setWord(Offset offset, int value)
    {
        qToLittleEndian(quint16(value), &bytes[offset]);
        return *this;
    }
    MaskDescriptor& setInt32(Offset offset, int value)
    {
        qToLittleEndian(qint32(value), &bytes[offset]);
        return *this;
    }
    MaskDescriptor& setCode(std::string_view code)
    {
        std::copy_n(code.begin(), std::min<std::size_t>(code.size(), 2), &bytes[Code]);
        return *this;
    }
    MaskDescriptor& addFlag(std::uint8_t flag) { return set(Flags, bytes[Flags] | flag); }
};

} // namespace ravo
