// The graphic objects of a form (texts, lines, frames, pictures), their fonts and the form's page
// record, as masks and spools store them. Lengths are in twips.
#pragma once

#include "print/job/mask/page_geometry.h"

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
constexpr FormColour FormWhite = 10;
constexpr FormColour FormRgbFlag = 0x02000000;
constexpr FormColour FormPaletteFlag = 0x01000000;
// No such pattern exists, so the background is left as it is.
constexpr std::uint8_t TransparentPattern = 255;

struct FormFont {
    static constexpr int Size = 60;

    QByteArray face;
    int weight = 400;
    bool italic = false;
    bool underline = false;
    bool strikeOut = false;
    bool oem = false;

    static FormFont decode(QByteArrayView bytes);
    QByteArray encode() const;
    bool operator==(const FormFont&) const = default;
};

struct FormObject {
    static constexpr int HeadSize = 22;
    static constexpr int YOffset = 6;
    static constexpr int BodySizeOffset = 18;
    static constexpr int TextLimit = 250;
    // In a mask, a longer text goes on over a second line.
    static constexpr int TextLineLimit = 125;
    enum Side { LeftSide, RightSide, TopSide, BottomSide };

    char marker = AbsoluteMarker;
    FormKind kind = FormKind::Text;
    int x = 0, y = 0, width = 0, height = 0;
    QByteArray text;
    FormFont font;      // only old records carry their own
    int fontNumber = 0; // from 1 in the form's font table
    int size = 0;       // tenths of a point
    char leader = 0;
    int indentX = 0, indentY = 0;
    std::uint8_t vertical = 0;
    std::uint8_t textFlags = 0;
    FormBorder border = FormBorder::None; // for a line: solid, then four kinds of dashes
    std::array<bool, 4> sides{};
    int thickness = 0;
    FormColour colour = 0, background = FormWhite, patternColour = 0;
    std::uint8_t pattern = 0;
    int cornerWidth = 0, cornerHeight = 0;
    int angle = 0;

    // The compact form is the head, the text after its length byte, then the tail.
    QByteArray head() const;
    QByteArray tail() const;
    static std::optional<FormObject> decode(QByteArrayView compact);
};

// Puts a compact record together around a text that is known only at print time.
QByteArray compactFormObject(QByteArrayView head, QByteArrayView text, QByteArrayView tail);

struct FormPage {
    static constexpr int Size = 68;

    Orientation orientation = Orientation::ParDefaut;
    double version = CurrentFormVersion;

    static FormPage decode(QByteArrayView bytes);
    QByteArray encode() const;
};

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
