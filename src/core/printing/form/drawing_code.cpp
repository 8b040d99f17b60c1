#include "core/printing/form/drawing_code.h"

#include "core/printing/form/library_fonts.h"

#include <QRegularExpression>

namespace ravo {

namespace {

// The text is put together in Latin-1, which carries the bytes of the form unchanged.
constexpr QStringView Break = u"\r\n";

enum Fill { BlackFill, WhiteFill, ColouredFill };

struct SpecialDrawing {
    QStringView name;
    // %1 to %4 are the object's x, y, width and height.
    QStringView statement;
};

constexpr QStringView Bitmap = u"BITMAP";
constexpr SpecialDrawing SpecialDrawings[] = {
    {u"ACC", u"BR(%1,%2,%3,%4);"},
    {u"ACC_B", u"BR_B(%1,%2,%3,%4);"},
    {u"ACC_GB", u"BR_GB(%1,%2,%3,%4);"},
    {u"ACC_INV", u"BR_INV(%1,%2,%3,%4);"},
    {u"(", u"AddLParenthese(PPoint(%1,%2),Dimension(%3,%4));"},
    {u")", u"AddRParenthese(PPoint(%1,%2),Dimension(%3,%4));"},
    {u"CERFA", u"CERFA_ELLIPSE(%1,%2);CERFA(%1,%2);"},
    {u"S2_Euro", u"S2_Euro(%1,%2,%3,%4,GRCENTER|GRMIDDLE);"},
    {u"S3_Euro", u"S3_Euro(%1,%2,%3,%4,GRCENTER|GRMIDDLE);"},
    {u"S4_Euro", u"S4_Euro(%1,%2,%3,%4,GRCENTER|GRMIDDLE);"},
    {Bitmap, u"pCerfa->AddDIBitmap (PPoint(%1,%2),Dimension(%3,%4),%5);"},
};

const SpecialDrawing* specialDrawingOf(const QString& text)
{
    const QString start = text.left(Bitmap.size());
    const auto found = std::ranges::find_if(
        SpecialDrawings, [&](const SpecialDrawing& each) { return each.name.startsWith(start); });
    return text.isEmpty() || found == std::end(SpecialDrawings) ? nullptr : found;
}

int hundredths(int twips)
{
    return qRound(twips * 100 / TwipsPerMillimetre);
}

int pixels(int twips)
{
    return qRound(double(twips) / TwipsPerPixel);
}

QString pair(const char* type, int first, int second)
{
    return QString("%1(%2,%3)").arg(type).arg(first).arg(second);
}

QString area(int x, int y, int width, int height)
{
    return pair("PPoint", x, y) + u',' + pair("Dimension", width, height);
}

QString literal(const QString& text)
{
    QString escaped;
    for (const QChar character : text) {
        if (character < u' ')
            escaped += QString("\\%1").arg(int(character.unicode()), 3, 8, QChar(u'0'));
        else if (character == u'"' || character == u'\\')
            escaped += QString(u'\\') + character;
        else
            escaped += character;
    }
    return u'"' + escaped + u'"';
}

// A line may end after a blank, a hyphen or a full stop, but not inside quotation marks.
QString wrapped(const QString& text, qsizetype limit)
{
    static const QRegularExpression Word(R"((?:"[^"]*"|[^ .\-])*[ .\-]?)");
    QStringList lines{QString()};
    for (const QRegularExpressionMatch& word : Word.globalMatch(text)) {
        const QString trimmed = word.captured().trimmed();
        if (!lines.last().isEmpty() && !trimmed.isEmpty() &&
            lines.last().size() + trimmed.size() > limit)
            lines.append(QString());
        lines.last() += word.captured();
    }
    return lines.join(Break);
}

class ObjectExport {
public:
    ObjectExport(const FormObject& object, QPoint origin, const DrawingCodeOptions& options,
                 QStringList& lines)
        : object_(object), options_(options), lines_(lines),
          text_(QString::fromLatin1(object.text)), x_(hundredths(origin.x() + object.x)),
          y_(hundredths(origin.y() + object.y)), width_(hundredths(object.width)),
          height_(hundredths(object.height))
    {
        static const QStringList Weights{"", "L", "M", "B", "GB"};
        weight_ = Weights.value(int(object.border));
        fill_ = object.background == FormWhite ? WhiteFill
                : object.background == 0       ? BlackFill
                                               : ColouredFill;
    }

    void write()
    {
        static const std::map<int, const char*> Comments{{5, "Rond"},
                                                         {8, "Saut de Page"},
                                                         {10, "\"Bidon\""},
                                                         {11, "Font"},
                                                         {12, "Nouveau Champs"}};
        switch (object_.kind) {
        case FormKind::Text:
        case FormKind::HiddenText:
            EcritTexte();
            return writeFrame();
        case FormKind::Variable:
            return writeFrame();
        case FormKind::Line:
            return writeRule();
        case FormKind::Frame:
            writeFrame();
            return EcritTexte();
        case FormKind::Picture:
            return EcritObjetSpecial();
        case FormKind::Column:
            return lines_.append(QString(18, u' ') + "//OColoneCPP;");
        case FormKind::RoundedFrame:
            writeRoundedFrame();
            return EcritTexte();
        default:
            if (const auto comment = Comments.find(int(object_.kind)); comment != Comments.end())
                lines_.append(QString("// Objet de type : ") + comment->second);
        }
    }

private:
    bool full() const { return std::ranges::count(object_.sides, true) == 4; }
    QString box() const { return area(x_, y_, width_, height_); }
    QString fill() const { return QString::number(fill_); }

    void call(const QString& function, const QStringList& arguments)
    {
        lines_.append(function + u'(' + arguments.join(u',') + ");");
    }

    void EcritAddLines(const QString& weight, int x, int y, int width, int height)
    {
        if (!weight.isEmpty() && (width > 0 || height > 0))
            call("AddLines" + weight, {area(x, y, width, height)});
    }

    void EcritAddRect()
    {
        if (!weight_.isEmpty())
            call("AddRect" + weight_, {box()});
    }

    void writeSides()
    {
        if (object_.sides[FormObject::LeftSide])
            EcritAddLines(weight_, x_, y_, 0, height_);
        if (object_.sides[FormObject::TopSide])
            EcritAddLines(weight_, x_, y_, width_, 0);
        if (object_.sides[FormObject::RightSide])
            EcritAddLines(weight_, x_ + width_, y_, 0, height_);
        if (object_.sides[FormObject::BottomSide])
            EcritAddLines(weight_, x_, y_ + height_, width_, 0);
    }

    void writeFrame()
    {
        if (!full())
            writeSides();
        if (full() && fill_ == WhiteFill)
            EcritAddRect();
        else if (full() && (!weight_.isEmpty() || fill_ == BlackFill))
            call("AddFontRect", {box(), fill()});
        else if (fill_ == ColouredFill || (fill_ == BlackFill && object_.colour != FormWhite))
            call("AddRectNoBorder", {box(), fill()});
    }

    void writeRule()
    {
        const int thickness = pixels(object_.thickness);
        const char* weight = thickness < 7    ? "L"
                             : thickness < 12 ? "M"
                             : thickness < 16 ? "B"
                                              : "GB";
        EcritAddLines(weight, x_, y_, pixels(object_.width) == thickness ? 0 : width_,
                      pixels(object_.height) == thickness ? 0 : height_);
    }

    void writeRoundedFrame()
    {
        const QString corner =
            pair("Dimension", hundredths(object_.cornerWidth), hundredths(object_.cornerHeight));
        if (object_.cornerWidth == object_.width && object_.cornerHeight == object_.height) {
            if (fill_ != ColouredFill)
                call("AddBrushEllipse", {"PRect(" + box() + u')', fill()});
        } else if (fill_ != WhiteFill) {
            call(object_.border == FormBorder::Thick ? "AddBNCRoundRectM" : "AddBNCRoundRectL",
                 {box(), corner, fill()});
        } else if (!weight_.isEmpty()) {
            call("AddRoundRect" + weight_, {box(), corner});
        }
    }

    void EcritObjetSpecial()
    {
        const SpecialDrawing* drawing = specialDrawingOf(text_);
        const bool bitmap = drawing && drawing->name == Bitmap;
        if (drawing) {
            const int number = text_.mid(Bitmap.size()).toInt();
            QString statement = drawing->statement.toString();
            for (int rank = 0; const int value : {x_, y_, width_, height_, number})
                statement.replace(u'%' + QString::number(++rank), QString::number(value));
            lines_.append(bitmap && number <= 0 ? QString() : statement);
        }
        if (drawing && !bitmap)
            return;
        if (full())
            EcritAddRect();
        else
            writeSides();
    }

    QString alignment() const
    {
        using namespace form_text;
        const int across = object_.textFlags, down = object_.vertical;
        return QString(across & Left     ? "GRLEFT"
                       : across & Centre ? "GRCENTER"
                                         : "GRRIGHT") +
               u'|' +
               (down & Top      ? "GRTOP"
                : down & Middle ? "GRMIDDLE"
                                : "GRBOTTOM");
    }

    QStringList textLines(const FormFontMetrics& metrics) const
    {
        const int room = isRotated(object_) ? object_.height : object_.width;
        const int character = std::max(metrics.averageWidth, 1);
        const bool wraps =
            object_.textFlags & form_text::Wrapped && text_.size() * character >= room;
        const QString text = wraps ? wrapped(text_, room / character) : text_;
        return text.startsWith(Break) ? QStringList{text} : text.split(Break.toString());
    }

    void EcritTexte()
    {
        const QString font = ChercheTablePolices(object_);
        if (text_.isEmpty() || font.isEmpty())
            return;
        const FormFontMetrics metrics = options_.measure(object_);
        const QStringList lines = textLines(metrics);
        const bool rotated = isRotated(object_);
        const int shares = object_.textFlags & form_text::Wrapped ? int(lines.size()) : 1;
        const int pitch = (rotated ? width_ : height_) / shares;
        const int lineHeight = hundredths(metrics.lineHeight);
        const QString numbers = "%1,%2,%3,%4";
        for (int offset = 0; const QString& line : lines) {
            call(font, {rotated ? numbers.arg(x_ + offset).arg(y_).arg(pitch).arg(height_)
                                : numbers.arg(x_).arg(y_ + offset).arg(width_).arg(pitch),
                        literal(line), alignment()});
            offset += lineHeight;
            const int under = offset + hundredths(metrics.descent);
            if (object_.font.underline)
                call("AddLinesL", {rotated ? area(x_ + under, y_, 0, height_)
                                           : area(x_, y_ + under, width_, 0)});
        }
    }

    const FormObject& object_;
    const DrawingCodeOptions& options_;
    QStringList& lines_;
    QString text_;
    int x_, y_, width_, height_;
    QString weight_;
    Fill fill_;
};

// A backslash at the end of a comment would take the next statement into it.
QString titleComment(const FormBand& band)
{
    constexpr int Limit = 75;
    static const QRegularExpression Unsafe(R"([\x00-\x1F\\])");
    return ("// Le Titre de la Bande est : " + QString::fromLatin1(band.title).replace(Unsafe, " "))
        .left(Limit);
}

void ExporteBandesCpp(const Form& form, BandKind kind, const DrawingCodeOptions& options,
                      QStringList& lines)
{
    for (const auto& [band, top] : printedBands(form)) {
        if (band->kind != kind)
            continue;
        if (kind == BandKind::Header)
            lines.append(titleComment(*band));
        for (const TObjetItem& item : band->objects) {
            ObjectExport(item.object, {0, top}, options, lines).write();
            for (const TObjetItem& cell : item.cells)
                ObjectExport(cell.object, {item.object.x, top + item.object.y}, options, lines)
                    .write();
        }
    }
}

QString heading(const char* title)
{
    const QString blanks(20, u' ');
    return "//" + blanks + title + blanks;
}

} // namespace

bool isFunctionName(const QString& name)
{
    static const QRegularExpression Identifier(R"(\A[A-Za-z_]\w*\z)");
    return name.size() <= DrawingCodeOptions::FunctionLimit && name.contains(Identifier);
}

QByteArray ExporteCpp(const Form& form, const DrawingCodeOptions& options)
{
    static const std::pair<const char*, std::optional<BandKind>> Sections[] = {
        {"DEBUT du Document", BandKind::Header}, {"Debut BLOCS du Document", {}},
        {"BLOCS du Document", BandKind::Block},  {"FIN BLOCS du Document", {}},
        {"Debut Jointures du Document", {}},     {"Jointures du Document", BandKind::Join},
        {"Fin Jointures du Document", {}},       {"Saut de Page du Document", {}},
        {"FIN du Document", BandKind::End}};

    QStringList lines{heading("ENTETE du Document")};
    lines += QString::fromLatin1(options.header).remove(u'\r').split(u'\n');
    if (lines.last().isEmpty())
        lines.removeLast();
    lines << "Void " + options.function + "()"
          << "{";
    for (const auto& [title, kind] : Sections) {
        lines.append(heading(title));
        if (kind)
            ExporteBandesCpp(form, *kind, options, lines);
    }
    lines << "}" << QString();
    return lines.join(Break).toLatin1();
}

} // namespace ravo
