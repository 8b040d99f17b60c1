// The graphic objects of a form (texts, lines, frames, pictures), their fonts and the form's page
// record, as masks and spools store them. Lengths are in twips.
#pragma once

#include "core/printing/mask/page_geometry.h"

#include <QByteArray>

#include <array>
#include <cstdint>
#include <optional>

namespace ravo {

// A graphic command starts with a marker; its second byte is an object kind or one of these.
constexpr char AbsoluteMarker = '$';
constexpr char ColumnMarker = '%';
constexpr char FontCommand = 11;
constexpr char ModelCommand = 12;

constexpr bool isGraphicMarker(char first)
{
    return first == AbsoluteMarker || first == ColumnMarker;
}

constexpr double CurrentFormVersion = 2.0;
// The model number of current forms. That of older ones is the size of their records.
constexpr int CompactModel = -1;

enum class FormKind : std::uint8_t {
    Text = 0,
    Variable = 1,
    Line = 2,
    Frame = 3,
    Picture = 4,
    HiddenText = 6,
    Column = 7,
    PageBreak = 8,
    RoundedFrame = 9,
};

namespace form_text {
constexpr std::uint8_t Left = 1, Centre = 2, Right = 4, SingleLine = 8, Wrapped = 16, OnFrame = 32;
constexpr std::uint8_t Top = 1, Middle = 2, Bottom = 4;
} // namespace form_text

enum class FormBorder : std::uint8_t { None, Normal, Thick, Sunken, Raised };

// 0 to 19 are palette entries; any other value holds blue, green and red in its low bytes.
using FormColour = std::uint32_t;
constexpr FormColour FormPaletteSize = 20;
constexpr FormColour FormWhite = 10;
constexpr FormColour FormRgbFlag = 0x02000000;
constexpr FormColour FormPaletteFlag = 0x01000000;
constexpr FormColour formColour(unsigned rrggbb)
{
    return FormRgbFlag | (rrggbb & 0xFF) << 16 | (rrggbb & 0xFF00) | (rrggbb >> 16 & 0xFF);
}
constexpr int FormPatternCount = 38;
// No such pattern exists, so the background is left as it is.
constexpr std::uint8_t TransparentPattern = 255;

struct FormFont {
    static constexpr int Size = 60;
    static constexpr int FaceLimit = 31;
    static constexpr std::uint8_t DefaultSet = 1, ArabicSet = 178, OemSet = 255;

    QByteArray face;
    int height = 0; // minus that of a character, in pixels; drawing uses the object's size instead
    int weight = 400;
    bool italic = false;
    bool underline = false;
    bool strikeOut = false;
    std::uint8_t characterSet = DefaultSet;
    // The stored bytes that have no field here. They tell two fonts of a table apart.
    std::array<char, Size> kept{};

    static FormFont decode(QByteArrayView bytes);
    QByteArray encode() const;
    bool operator==(const FormFont&) const = default;
};

struct FormObject {
    static constexpr int HeadSize = 22;
    static constexpr int YOffset = 6;
    static constexpr int BodySizeOffset = 18;
    static constexpr int TailSize = 84;
    static constexpr int TextLimit = 250, NameLimit = 30, AuxiliaryLimit = 20;
    // In a mask, a longer text goes on over a second line.
    static constexpr int TextLineLimit = 125;
    enum Side { LeftSide, RightSide, TopSide, BottomSide };

    char marker = AbsoluteMarker;
    FormKind kind = FormKind::Text;
    int x = 0, y = 0, width = 0, height = 0;
    QByteArray text;
    QByteArray name;
    QByteArray auxiliary;
    FormFont font;      // only old records carry their own
    int fontNumber = 0; // from 1 in the form's font table
    int size = 0;       // tenths of a point
    int fileNumber = 0; // of a variable
    char leader = 0;
    int indentX = 0, indentY = 0;
    std::uint8_t vertical = 0; // for a line: Top makes it rise
    std::uint8_t textFlags = 0;
    FormBorder border = FormBorder::None; // for a line: solid, then four kinds of dashes
    std::array<bool, 4> sides{};
    int thickness = 0; // of a line; for the others, of their shadow
    FormColour colour = 0, background = FormWhite, patternColour = 0;
    std::uint8_t pattern = 0;
    int cornerWidth = 0, cornerHeight = 0;
    int angle = 0;
    // The bytes of the tail that have no field here, and travel unchanged.
    std::array<char, TailSize> kept{};

    bool rises() const { return vertical & form_text::Top && !(vertical & form_text::Bottom); }
    bool operator==(const FormObject&) const = default;

    // The compact form is the head, the text after its length byte, then the tail.
    QByteArray head() const;
    QByteArray tail() const;
    static std::optional<FormObject> decode(QByteArrayView compact);
};

// Puts a compact record together around a text that is known only at print time.
QByteArray compactFormObject(QByteArrayView head, QByteArrayView text, QByteArrayView tail);

struct FormPage {
    static constexpr int Size = 68;
    // What the designer shows.
    enum Display { Margins = 1, Labels = 2, Grid = 4, Outlines = 8, Numbers = 16 };

    Orientation orientation = Orientation::ParDefaut;
    double version = CurrentFormVersion;
    std::array<int, 4> margins{}; // by FormObject::Side, in tenths of a millimetre
    int gridX = 0, gridY = 0;
    std::uint8_t display = 0;
    bool fontsFirst = false; // the font table precedes the header band

    bool shows(Display what) const { return display & what; }
    bool operator==(const FormPage&) const = default;

    static FormPage decode(QByteArrayView bytes);
    QByteArray encode() const;
};

// The lines of a mask that hold an object, but for the line end that follows them.
QByteArray maskLinesOf(const FormObject& object);
// The entry of a font table, without its CR LF.
QByteArray fontLine(const FormFont& font);

// The line that tells a spool's reader the form of the records after it, without its CR LF.
QByteArray modelLine(int modelNumber);

FormColour CouleurIndice(FormColour numero);
int FORM_ClasseVersion(double version);
int FORM_TailleTete(int type);
int FORM_TailleTexte(const FormObject& objet);
int FORM_TailleObjet(int type, double version);
// Reads a record of a version below 2. The shorter, older ones lack their last fields.
FormObject FORM_ConvertitTexte(QByteArrayView ancien);

} // namespace ravo
