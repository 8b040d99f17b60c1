#include "core/printing/compiler/source_words.h"

#include "core/datamodel/binder/standard_binder.h"
#include "core/platform/code_pages.h"
#include "core/printing/mask/field_printing.h"
#include "core/printing/mask/frame_codes.h"

#include <cmath>

namespace ravo::mask_source {

namespace {

using D = MaskDescriptor;

QStringList wordsOf(const QString& text)
{
    return text.split(u' ', Qt::SkipEmptyParts);
}

// Escapes stay in the texts: readPieces resolves them.
void splitLine(const QString& line, Statement& statement)
{
    qsizetype i = 0;
    const auto readUntil = [&](QStringView stops) {
        const qsizetype start = i;
        while (i < line.size() && !stops.contains(line[i]))
            i += line[i] == u'\\' ? 2 : 1;
        return line.mid(start, i - start);
    };
    while (i < line.size() && line[i] != u'|') {
        if (line[i] == u' ') {
            ++i;
        } else if (line[i] == u'"') {
            ++i;
            statement.words << readUntil(u"\"");
            if (i++ >= line.size())
                statement.place.refuse("a quote is not closed");
        } else {
            statement.words << readUntil(u" |");
        }
    }
    while (i++ < line.size())
        statement.cells << readUntil(u"|").trimmed();
}

QByteArray encodeLiteral(QString text, const Place& place)
{
    for (const FrameCode& frame : FrameCodes)
        text.replace(QChar(frame.character), QChar(frame.code));
    const QByteArray bytes = toCp1252(text);
    if (fromCp1252(bytes) != text)
        place.refuse(QString("\"%1\" has a character outside code page 1252").arg(text));
    return bytes;
}

std::optional<FormColour> readColour(const QString& word, const Place& place)
{
    if (word == "none")
        return std::nullopt;
    bool valid = false;
    const unsigned rgb = word.mid(1).toUInt(&valid, 16);
    if (!valid || word.size() != 7 || !word.startsWith(u'#'))
        place.refuse(QString("\"%1\" is not a colour such as #1F3A5F").arg(word));
    return formColour(rgb);
}

template <typename Value>
Value choose(const QHash<QString, Value>& choices, const QString& word, const Place& place)
{
    if (!choices.contains(word)) {
        QStringList known = choices.keys();
        known.sort();
        place.refuse(QString("\"%1\" is none of: %2").arg(word, known.join(", ")));
    }
    return choices[word];
}

const QHash<QString, Align> Alignments{
    {"left", Align::Left}, {"center", Align::Centre}, {"right", Align::Right}};

bool applyFlag(const QString& flag, Style& style)
{
    static const QHash<QString, std::uint8_t> Verticals{
        {"top", form_text::Top}, {"middle", form_text::Middle}, {"bottom", form_text::Bottom}};
    if (Alignments.contains(flag))
        style.align = Alignments[flag];
    else if (Verticals.contains(flag))
        style.vertical = Verticals[flag];
    else if (flag == "bold")
        style.font.weight = 700;
    else if (flag == "italic")
        style.font.italic = true;
    else if (flag == "underline")
        style.font.underline = true;
    else if (flag == "regular")
        style.font = FormFont{.face = style.font.face};
    else if (flag == "nosheet")
        style.inSheet = false;
    else
        return false;
    return true;
}

bool applyDecoration(const QString& key, const QString& value, Style::Decoration& decoration,
                     const Place& place)
{
    using Decoration = Style::Decoration;
    static const QHash<QString, std::optional<FormColour> Decoration::*> Colours{
        {"fill", &Decoration::fill}, {"above", &Decoration::above},   {"below", &Decoration::below},
        {"grid", &Decoration::grid}, {"stroke", &Decoration::stroke},
    };
    if (Colours.contains(key))
        decoration.*Colours[key] = readColour(value, place);
    else if (key == "thickness")
        decoration.thickness = std::clamp(readLength(value, place), 2, 255);
    else if (key == "radius")
        decoration.radius = readLength(value, place);
    else if (key == "pattern")
        decoration.pattern = readInteger(value, 0, 38, place);
    else
        return false;
    return true;
}

bool applySetting(const QString& key, const QString& value, Style& style, const Place& place)
{
    static const QHash<QString, QByteArray> Faces{{"sans", "Liberation Sans"},
                                                  {"narrow", "Liberation Sans Narrow"},
                                                  {"serif", "Liberation Serif"},
                                                  {"mono", "Liberation Mono"},
                                                  {"ocr", "OCR B"}};
    static const QHash<QString, int Style::*> Lengths{
        {"pad", &Style::padding}, {"indent", &Style::indent}, {"height", &Style::height}};
    if (Lengths.contains(key))
        style.*Lengths[key] = readLength(value, place);
    else if (key == "font")
        style.font.face = choose(Faces, value, place);
    else if (key == "size")
        style.points = readInteger(value, 4, 96, place);
    else if (key == "color")
        style.colour = readColour(value, place).value_or(0);
    else if (key == "lines")
        style.lines = readInteger(value, 1, 20, place);
    else if (key == "span")
        style.span = readInteger(value, 1, 99, place);
    else if (key == "angle")
        style.angle = readInteger(value, -180, 180, place);
    else if (key == "leader" && value.size() == 1)
        style.leader = encodeLiteral(value, place).front();
    else
        return applyDecoration(key, value, style.decoration, place);
    return true;
}

struct FieldShape {
    PrintedType type;
    int width;
};

const QHash<QString, FieldShape> FieldShapes{
    {"text", {PrintedType::Text, 120}},        {"integer", {PrintedType::Int32, 10}},
    {"amount", {PrintedType::Real, 16}},       {"date", {PrintedType::Date, 10}},
    {"yesno", {PrintedType::YesNo, 3}},        {"choice", {PrintedType::Choice, 50}},
    {"set", {PrintedType::Set, 70}},           {"time", {PrintedType::Time, 5}},
    {"constant", {PrintedType::Constant, 14}}, {"memo", {PrintedType::Memo, 250}},
};

struct SystemShape {
    char letter;
    int width;
};

const QHash<QString, SystemShape> SystemShapes{
    {"publisher", {'A', 15}}, {"program", {'B', 8}},   {"version", {'C', 6}},
    {"date", {'D', 10}},      {"page", {'E', 5}},      {"company", {'F', 50}},
    {"time", {'G', 5}},       {"edition", {'H', 50}},  {"notice", {'J', 50}},
    {"sequence0", {'S', 0}},  {"sequence1", {'T', 0}}, {"sequence2", {'U', 0}},
    {"sequence3", {'V', 0}},
};

// A name keeps the numbers that the standard binder has for it, for the handlers.
void setAddress(D& field, const QString& address, QStringList& names, const Place& place)
{
    if (address.front().isDigit()) {
        field.set(D::File, readInteger(address.section(u'.', 0, 0), 0, 255, place));
        field.set(D::Field, readInteger(address.section(u'.', 1), 0, 255, place));
        return;
    }
    const NamedField& named = namedField(address);
    if (named.misspelt())
        place.refuse(QString("\"%1\" is no field of that file").arg(address));
    if (!names.contains(address))
        names << address;
    field.set(D::File, named.groupe).set(D::Field, named.numero);
    field.setWord(D::NameRank, int(names.indexOf(address)) + 1);
}

MaskDescriptor valueField(const QString& typeName, const Place& place)
{
    const FieldShape shape = choose(FieldShapes, typeName, place);
    MaskDescriptor field;
    field.set(D::Kind, shape.type).set(D::Width, shape.width);
    constexpr int TwoDecimals = 2, FourDigitYear = 7;
    if (shape.type == PrintedType::Int32)
        field.set(D::Sign, true);
    else if (shape.type == PrintedType::Real)
        field.set(D::Sign, true).set(D::Thousands, true).set(D::Decimals, TwoDecimals);
    else if (shape.type == PrintedType::Constant)
        field.set(D::ConstantSign, true).set(D::ConstantDecimals, TwoDecimals);
    else if (shape.type == PrintedType::Date)
        field.set(D::DateLayout, FourDigitYear);
    return field;
}

bool applyNumberOption(const QString& key, const QString& value, D& field, const Place& place)
{
    static const QHash<QString, int> DecimalKinds{
        {"0", 0},       {"1", 1},     {"2", 2},      {"3", 3},        {"4", 4},         {"5", 5},
        {"amounts", 8}, {"rates", 9}, {"bases", 10}, {"numbers", 11}, {"constants", 12}};
    const bool constant = field.type() == PrintedType::Constant;
    if (key == "dec")
        field.set(constant ? D::ConstantDecimals : D::Decimals, choose(DecimalKinds, value, place));
    else if (key == "plain" || key == "grouped")
        field.set(constant ? D::ConstantThousands : D::Thousands, key == "grouped");
    else if (key == "unsigned")
        field.set(constant ? D::ConstantSign : D::Sign, false);
    else if (key == "nozero")
        field.addFlag(mask_flag::BlankWhenZero);
    else
        return false;
    return true;
}

bool applyFieldOption(const QString& key, const QString& value, D& field, const Place& place)
{
    static const QHash<QString, int> Cases{
        {"upper", 1}, {"lower", 2}, {"capital", 3}, {"grouped", InGroups}};
    const PrintedType type = field.type();
    if (key == "handler")
        field.setWord(D::Handler, readInteger(value, 0, 32767, place));
    else if (key == "code" && value.size() == 2 && field.kind() != MaskKind::System)
        field.setCode(value.toStdString());
    else if (Alignments.contains(key))
        alignField(field, Alignments[key]);
    else if (Cases.contains(key) && type == PrintedType::Text)
        field.set(D::LetterCase, Cases[key]);
    else if (key == "table" && (type == PrintedType::Choice || type == PrintedType::Set))
        field.setWord(D::CodeTable, readInteger(value, 0, 9999, place));
    else if (key == "layout" && type == PrintedType::Date)
        field.set(D::DateLayout, readInteger(value, 0, 8, place)).set(D::DateDisplay, 1);
    else
        return isNumber(field) && applyNumberOption(key, value, field, place);
    return true;
}

} // namespace

std::vector<Statement> splitStatements(const QString& source, const QString& fileName)
{
    std::vector<Statement> statements;
    int number = 0;
    for (const QString& rawLine : source.split(u'\n')) {
        ++number;
        const QString line = rawLine.trimmed();
        if (line.isEmpty() || line.startsWith(u'#'))
            continue;
        if (!line.startsWith(u'|'))
            statements.push_back({{fileName, number}, {}, {}});
        else if (statements.empty())
            Place{fileName, number}.refuse("these cells continue no row");
        splitLine(line, statements.back());
    }
    return statements;
}

int readInteger(const QString& word, int lowest, int highest, const Place& place)
{
    bool valid = false;
    const int value = word.toInt(&valid);
    if (!valid || value < lowest || value > highest)
        place.refuse(
            QString("\"%1\" is not a number from %2 to %3").arg(word).arg(lowest).arg(highest));
    return value;
}

int readLength(const QString& word, const Place& place)
{
    bool valid = false;
    const double millimetres = word.toDouble(&valid);
    if (!valid || !(std::abs(millimetres) <= 300))
        place.refuse(QString("\"%1\" is not a length in millimetres").arg(word));
    return int(std::lround(millimetres * TwipsPerMillimetre));
}

void Definitions::apply(const QStringList& options, Style& style, const Place& place) const
{
    for (const QString& option : options) {
        if (styles.contains(option))
            apply(styles[option], style, place);
        else if (!applyFlag(option, style) &&
                 !applySetting(option.section(u'=', 0, 0), option.section(u'=', 1), style, place))
            place.refuse(QString("unknown style or option \"%1\"").arg(option));
    }
}

Piece Definitions::readField(QStringList words, const Place& place)
{
    if (!words.isEmpty() && fields.contains(words.front())) {
        const QString name = words.takeFirst();
        words = fields[name] + words;
    }
    if (words.isEmpty())
        place.refuse("empty field");

    Piece piece;
    const QString first = words.takeFirst();
    if (SystemShapes.contains(first)) {
        const SystemShape shape = SystemShapes[first];
        piece.field = D::system(std::string{'U', shape.letter}, shape.width);
        piece.widthGiven = true;
    } else if (!first.isEmpty() && !words.isEmpty()) {
        piece.field = valueField(words.takeFirst(), place);
        setAddress(*piece.field, first, fieldNames, place);
    } else {
        place.refuse(
            QString("\"%1\" is neither a named field nor a value and its type").arg(first));
    }

    for (const QString& word : words) {
        if (word.front().isDigit()) {
            piece.field->set(D::Width, readInteger(word, 0, FormObject::TextLimit, place));
            piece.widthGiven = true;
        } else if (!applyFieldOption(word.section(u'=', 0, 0), word.section(u'=', 1), *piece.field,
                                     place)) {
            place.refuse(QString("\"%1\" is not an option of this field").arg(word));
        }
    }
    return piece;
}

std::vector<Piece> Definitions::readPieces(const QString& text, const Place& place)
{
    std::vector<Piece> pieces;
    QString literal;
    const auto closeLiteral = [&] {
        if (!literal.isEmpty())
            pieces.push_back({encodeLiteral(std::exchange(literal, {}), place), {}, false});
    };
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (text[i] == u'\\' && i + 1 < text.size()) {
            ++i;
            literal += text[i] == u't' ? QChar(u'\t') : text[i];
        } else if (text[i] == u'{') {
            const qsizetype end = text.indexOf(u'}', i);
            if (end < 0)
                place.refuse("a brace is not closed");
            closeLiteral();
            pieces.push_back(readField(wordsOf(text.mid(i + 1, end - i - 1)), place));
            i = end;
        } else {
            literal += text[i];
        }
    }
    closeLiteral();
    return pieces;
}

Cell Definitions::readCell(QString text, const Style& rowStyle, const Place& place)
{
    Cell cell;
    cell.style = rowStyle;
    cell.style.decoration = {};
    if (text.startsWith(u'[')) {
        const qsizetype end = text.indexOf(u']');
        if (end < 0)
            place.refuse("a bracket is not closed");
        apply(wordsOf(text.mid(1, end - 1)), cell.style, place);
        text = text.mid(end + 1).trimmed();
    }
    cell.pieces = readPieces(text, place);
    return cell;
}

} // namespace ravo::mask_source
