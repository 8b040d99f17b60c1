#include "core/printing/mask/form_object.h"

#include "core/printing/mask/binary.h"

#include <algorithm>

namespace ravo {

namespace {

namespace font_at {
constexpr int Height = 0, Width = 4, Weight = 16, Italic = 20, Underline = 21, StrikeOut = 22,
              CharacterSet = 23;
constexpr int Precisions = 24, Face = 28, FaceSize = 32;
} // namespace font_at

namespace head_at {
constexpr int Kind = 1, X = 2, Width = 10, Height = 14;
}

// Offsets from the font number, which follows the text, the name and the auxiliary text.
namespace tail_at {
constexpr int FontNumber = 0, Size = 2, Leader = 12, IndentX = 15, IndentY = 19, Vertical = 29;
constexpr int TextFlags = 30, Border = 31, Sides = 32, SideStep = 7, Thickness = 60, Colour = 61;
constexpr int Background = 65, PatternColour = 69, Pattern = 73, CornerWidth = 74;
constexpr int CornerHeight = 78, Angle = 82, End = FormObject::TailSize;
constexpr int FileNumber = 6, KeptValue = 8;
// From and to.
constexpr std::array<std::pair<int, int>, 7> Kept{
    {{KeptValue, Leader}, {13, IndentX}, {23, Vertical}, {33, 39}, {40, 46}, {47, 53}, {54, 60}}};
} // namespace tail_at

namespace old_at {
constexpr int Text = 18, TextLimit = 80, Border = 99, Thickness = 100, Vertical = 102, Sides = 103;
constexpr int TextFlags = 107, Colour = 108, Background = 112, Font = 116, Size = 176;
constexpr int FileNumber = 180, KeptValue = 182, CornerWidth = 186, CornerHeight = 190, End = 194;
} // namespace old_at

namespace page_at {
constexpr int Margins = 1, GridX = 17, GridY = 21, Display = 25, Version = 26, FontPlacement = 34;
constexpr int MarginFactor = 15;
constexpr char Landscape = 1, Portrait = 2;
} // namespace page_at

void keep(QByteArrayView bytes, int from, int to, char* kept)
{
    std::copy(bytes.begin() + from, bytes.begin() + to, kept + from);
}

QByteArray counted(const QByteArray& text)
{
    return char(text.size()) + text;
}

FormObject decodeHead(QByteArrayView bytes)
{
    FormObject object;
    object.marker = numberAt<char>(bytes, 0);
    object.kind = FormKind(numberAt<quint8>(bytes, head_at::Kind));
    object.x = numberAt<qint32>(bytes, head_at::X);
    object.y = numberAt<qint32>(bytes, FormObject::YOffset);
    object.width = numberAt<qint32>(bytes, head_at::Width);
    object.height = numberAt<qint32>(bytes, head_at::Height);
    return object;
}

void decodeTail(QByteArrayView bytes, FormObject& object)
{
    using namespace tail_at;
    object.fontNumber = numberAt<quint16>(bytes, FontNumber);
    object.size = numberAt<qint32>(bytes, Size);
    object.fileNumber = numberAt<quint16>(bytes, FileNumber);
    object.leader = numberAt<char>(bytes, Leader);
    object.indentX = numberAt<qint32>(bytes, IndentX);
    object.indentY = numberAt<qint32>(bytes, IndentY);
    object.vertical = numberAt<quint8>(bytes, Vertical);
    object.textFlags = numberAt<quint8>(bytes, TextFlags);
    object.border = FormBorder(numberAt<quint8>(bytes, Border));
    for (int side = 0; side < 4; ++side)
        object.sides[side] = numberAt<quint8>(bytes, Sides + side * SideStep);
    object.thickness = numberAt<quint8>(bytes, Thickness);
    object.colour = numberAt<quint32>(bytes, Colour);
    object.background = numberAt<quint32>(bytes, Background);
    object.patternColour = numberAt<quint32>(bytes, PatternColour);
    object.pattern = numberAt<quint8>(bytes, Pattern);
    object.cornerWidth = numberAt<qint32>(bytes, CornerWidth);
    object.cornerHeight = numberAt<qint32>(bytes, CornerHeight);
    object.angle = numberAt<qint16>(bytes, Angle);
    for (const auto& [from, to] : Kept)
        keep(bytes, from, to, object.kept.data());
}

} // namespace

FormFont FormFont::decode(QByteArrayView bytes)
{
    using namespace font_at;
    FormFont font;
    if (bytes.size() < Size)
        return font;
    font.height = numberAt<qint32>(bytes, Height);
    font.weight = numberAt<qint32>(bytes, Weight);
    font.italic = bytes[Italic];
    font.underline = bytes[Underline];
    font.strikeOut = bytes[StrikeOut];
    font.characterSet = std::uint8_t(bytes[CharacterSet]);
    font.face = QByteArray(bytes.data() + Face, qstrnlen(bytes.data() + Face, FaceSize));
    keep(bytes, Width, Weight, font.kept.data());
    keep(bytes, Precisions, Face, font.kept.data());
    keep(bytes, Face + int(font.face.size()), Size, font.kept.data());
    return font;
}

QByteArray FormFont::encode() const
{
    using namespace font_at;
    QByteArray bytes(kept.data(), Size);
    setNumberAt<qint32>(bytes, Height, height);
    setNumberAt<qint32>(bytes, Weight, weight);
    bytes[Italic] = italic;
    bytes[Underline] = underline;
    bytes[StrikeOut] = strikeOut;
    bytes[CharacterSet] = char(characterSet);
    const QByteArray stored = (face + '\0').left(FaceSize);
    return bytes.replace(Face, stored.size(), stored);
}

QByteArray FormObject::head() const
{
    QByteArray bytes(HeadSize, 0);
    bytes[0] = marker;
    bytes[head_at::Kind] = char(kind);
    setNumberAt<qint32>(bytes, head_at::X, x);
    setNumberAt<qint32>(bytes, YOffset, y);
    setNumberAt<qint32>(bytes, head_at::Width, width);
    setNumberAt<qint32>(bytes, head_at::Height, height);
    setNumberAt<qint32>(bytes, BodySizeOffset, FORM_TailleTexte(*this));
    return bytes;
}

QByteArray FormObject::tail() const
{
    using namespace tail_at;
    QByteArray bytes(kept.data(), End);
    setNumberAt<quint16>(bytes, FontNumber, fontNumber);
    setNumberAt<qint32>(bytes, Size, size);
    setNumberAt<quint16>(bytes, FileNumber, fileNumber);
    bytes[Leader] = leader;
    setNumberAt<qint32>(bytes, IndentX, indentX);
    setNumberAt<qint32>(bytes, IndentY, indentY);
    bytes[Vertical] = char(vertical);
    bytes[TextFlags] = char(textFlags);
    bytes[Border] = char(border);
    for (int side = 0; side < 4; ++side)
        bytes[Sides + side * SideStep] = sides[side];
    bytes[Thickness] = char(thickness);
    setNumberAt<quint32>(bytes, Colour, colour);
    setNumberAt<quint32>(bytes, Background, background);
    setNumberAt<quint32>(bytes, PatternColour, patternColour);
    bytes[Pattern] = char(pattern);
    setNumberAt<qint32>(bytes, CornerWidth, cornerWidth);
    setNumberAt<qint32>(bytes, CornerHeight, cornerHeight);
    setNumberAt<qint16>(bytes, Angle, angle);
    return counted(name) + counted(auxiliary) + bytes;
}

std::optional<FormObject> FormObject::decode(QByteArrayView compact)
{
    qsizetype tailStart = HeadSize;
    for (int string = 0; string < 3; ++string)
        tailStart += 1 + numberAt<quint8>(compact, tailStart);
    if (tailStart + tail_at::End > compact.size())
        return std::nullopt;

    FormObject object = decodeHead(compact);
    qsizetype start = HeadSize;
    for (QByteArray* string : {&object.text, &object.name, &object.auxiliary}) {
        *string = compact.sliced(start + 1, numberAt<quint8>(compact, start)).toByteArray();
        start += 1 + string->size();
    }
    decodeTail(compact.sliced(tailStart), object);
    return object;
}

QByteArray compactFormObject(QByteArrayView head, QByteArrayView text, QByteArrayView tail)
{
    text = text.first(std::min<qsizetype>(text.size(), FormObject::TextLimit));
    QByteArray record;
    record.reserve(head.size() + 1 + text.size() + tail.size());
    record.append(head).append(char(text.size())).append(text).append(tail);
    setNumberAt<qint32>(record, FormObject::BodySizeOffset, record.size() - FormObject::HeadSize);
    return record;
}

FormPage FormPage::decode(QByteArrayView bytes)
{
    FormPage page;
    if (numberAt<char>(bytes, 0) == page_at::Landscape)
        page.orientation = Orientation::Paysage;
    else if (numberAt<char>(bytes, 0) == page_at::Portrait)
        page.orientation = Orientation::Portrait;
    for (int side = 0; side < 4; ++side)
        page.margins[side] = qRound(numberAt<qint32>(bytes, page_at::Margins + 4 * side) /
                                    double(page_at::MarginFactor));
    page.gridX = numberAt<qint32>(bytes, page_at::GridX);
    page.gridY = numberAt<qint32>(bytes, page_at::GridY);
    page.display = numberAt<quint8>(bytes, page_at::Display);
    page.version = numberAt<double>(bytes, page_at::Version);
    page.fontsFirst = numberAt<char>(bytes, page_at::FontPlacement) == 0;
    return page;
}

QByteArray FormPage::encode() const
{
    QByteArray bytes(Size, 0);
    if (orientation != Orientation::ParDefaut)
        bytes[0] = orientation == Orientation::Paysage ? page_at::Landscape : page_at::Portrait;
    for (int side = 0; side < 4; ++side)
        setNumberAt<qint32>(bytes, page_at::Margins + 4 * side,
                            margins[side] * page_at::MarginFactor);
    setNumberAt<qint32>(bytes, page_at::GridX, gridX);
    setNumberAt<qint32>(bytes, page_at::GridY, gridY);
    bytes[page_at::Display] = char(display);
    setNumberAt(bytes, page_at::Version, version);
    bytes[page_at::FontPlacement] = !fontsFirst;
    return bytes;
}

QByteArray maskLinesOf(const FormObject& object)
{
    QByteArray text = counted(object.text);
    if (object.text.size() > FormObject::TextLineLimit)
        text.insert(1 + FormObject::TextLineLimit, "\r\n");
    return object.head() + "\r\n" + text + "\r\n" + object.tail() + "\r\n";
}

QByteArray fontLine(const FormFont& font)
{
    return QByteArray(1, AbsoluteMarker) + FontCommand + font.encode();
}

QByteArray modelLine(int modelNumber)
{
    QByteArray line(6, 0);
    line[0] = AbsoluteMarker;
    line[1] = ModelCommand;
    setNumberAt<qint32>(line, 2, modelNumber);
    return line;
}

FormColour CouleurIndice(FormColour numero)
{
    if (numero == FormWhite)
        return FormRgbFlag | 0xFFFFFF;
    return numero < FormPaletteSize ? FormPaletteFlag | numero : numero;
}

int FORM_ClasseVersion(double version)
{
    return version >= CurrentFormVersion ? 2 : 1;
}

int FORM_TailleTete(int type)
{
    constexpr std::array Sizes{FormObject::HeadSize, tail_at::End, 363};
    return type >= 0 && type < int(Sizes.size()) ? Sizes[type] : 0;
}

int FORM_TailleTexte(const FormObject& objet)
{
    constexpr int LengthBytes = 3;
    return tail_at::End + LengthBytes +
           int(objet.text.size() + objet.name.size() + objet.auxiliary.size());
}

int FORM_TailleObjet(int type, double version)
{
    constexpr int OldHead = 99, Current = 469;
    const int oldSize = version < 1.0 ? 180 : version < 1.01 ? 186 : old_at::End;
    switch (type) {
    case 0:
        if (version < CurrentFormVersion)
            return oldSize;
        return version == CurrentFormVersion ? Current : 0;
    case 1:
        return OldHead;
    case 2:
        return version < 1.02 || version == CurrentFormVersion ? oldSize - OldHead : 0;
    default:
        return 0;
    }
}

FormObject FORM_ConvertitTexte(QByteArrayView ancien)
{
    using namespace old_at;
    const QByteArray bytes = ancien.toByteArray().leftJustified(End, 0);
    FormObject object = decodeHead(bytes);
    object.text = bytes.mid(Text + 1, std::min<int>(numberAt<quint8>(bytes, Text), TextLimit));
    object.border = FormBorder(bytes[Border]);
    // Shadows came with the longest of these records.
    if (ancien.size() >= End || object.kind == FormKind::Line)
        object.thickness = numberAt<quint8>(bytes, Thickness);
    object.vertical = bytes[Vertical];
    for (int side = 0; side < 4; ++side)
        object.sides[side] = bytes[Sides + side];
    object.textFlags = bytes[TextFlags];
    object.colour = numberAt<quint32>(bytes, Colour);
    object.background = numberAt<quint32>(bytes, Background);
    object.font = FormFont::decode(QByteArrayView(bytes).sliced(Font));
    object.size = numberAt<qint32>(bytes, Size);
    object.fileNumber = numberAt<quint16>(bytes, FileNumber);
    std::copy(bytes.begin() + KeptValue, bytes.begin() + CornerWidth,
              object.kept.begin() + tail_at::KeptValue);
    object.cornerWidth = numberAt<qint32>(bytes, CornerWidth);
    object.cornerHeight = numberAt<qint32>(bytes, CornerHeight);
    return object;
}

} // namespace ravo
