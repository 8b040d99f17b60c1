#include "toolkit/preview/render/object_painter.h"

#include "core/platform/code_pages.h"
#include "core/platform/paths.h"
#include "core/runtime/text_forms.h"

#include <QPainter>

namespace ravo {

namespace {

// The width of borders, which does not follow the device's resolution.
constexpr double Hairline = 10;
constexpr double NarrowestText = 0.7;
constexpr double SmallestText = 0.72; // of what is still too long when it is narrow
constexpr std::size_t CacheLimit = 64;

// Patterns 1 to 13 are greys and hatchings; the following ones are the same, coarser.
QBrush patternBrush(const FormObject& object)
{
    constexpr int Styles = Qt::DiagCrossPattern - Qt::Dense1Pattern + 1;
    const int index = object.pattern - 1;
    QBrush brush(colourOf(object.patternColour),
                 Qt::BrushStyle(Qt::Dense1Pattern + index % Styles));
    const double dot = Hairline * (1 + index / Styles);
    brush.setTransform(QTransform::fromScale(dot, dot));
    return brush;
}

void drawBackground(QPainter& painter, const FormObject& object, const QRectF& box)
{
    const bool filled = object.pattern <= FormPatternCount;
    const bool patterned = filled && object.pattern > 0;
    if (object.kind != FormKind::RoundedFrame) {
        if (filled)
            painter.fillRect(box, colourOf(object.background));
        if (patterned)
            painter.fillRect(box, patternBrush(object));
        return;
    }
    painter.setPen(QPen(colourOf(object.colour), Hairline));
    painter.setBrush(filled ? QBrush(colourOf(object.background)) : QBrush());
    painter.drawRoundedRect(box, object.cornerWidth / 2.0, object.cornerHeight / 2.0);
    if (patterned) {
        painter.setBrush(patternBrush(object));
        painter.drawRoundedRect(box, object.cornerWidth / 2.0, object.cornerHeight / 2.0);
    }
    painter.setBrush(Qt::NoBrush);
}

void drawSides(QPainter& painter, const FormObject& object, const QRectF& box, QColor leftAndTop,
               QColor rightAndBottom)
{
    const std::array<QLineF, 4> sides{{{box.topLeft(), box.bottomLeft()},
                                       {box.topRight(), box.bottomRight()},
                                       {box.topLeft(), box.topRight()},
                                       {box.bottomLeft(), box.bottomRight()}}};
    for (int side = 0; side < 4; ++side) {
        if (!object.sides[side])
            continue;
        const bool lit = side == FormObject::LeftSide || side == FormObject::TopSide;
        painter.setPen(QPen(lit ? leftAndTop : rightAndBottom, Hairline));
        painter.drawLine(sides[side]);
    }
}

// Answers what the borders leave for the text.
QRectF drawBorders(QPainter& painter, const FormObject& object, const QRectF& box)
{
    if (object.border == FormBorder::None || object.kind == FormKind::RoundedFrame)
        return box;
    const auto inset = [&](double by) {
        const auto& sides = object.sides;
        return box.adjusted(sides[FormObject::LeftSide] * by, sides[FormObject::TopSide] * by,
                            -sides[FormObject::RightSide] * by,
                            -sides[FormObject::BottomSide] * by);
    };
    drawSides(painter, object, box, Qt::black, Qt::black);
    if (object.border == FormBorder::Normal)
        return inset(Hairline);
    if (object.border == FormBorder::Raised)
        drawSides(painter, object, inset(Hairline), Qt::white, Qt::lightGray);
    else if (object.border == FormBorder::Sunken)
        drawSides(painter, object, inset(Hairline), Qt::lightGray, Qt::white);
    else
        drawSides(painter, object, inset(Hairline), Qt::black, Qt::black);
    return inset(2 * Hairline);
}

void drawRule(QPainter& painter, const FormObject& object, const QRectF& box)
{
    const double half = object.thickness / 2.0;
    const auto style = Qt::PenStyle(Qt::SolidLine + std::min<int>(int(object.border), 4));
    painter.setPen(
        QPen(colourOf(object.colour), object.thickness ? object.thickness : Hairline, style));
    const QRectF axis = box.adjusted(half, half, -half, -half);
    painter.drawLine(object.rises() ? QLineF(axis.bottomLeft(), axis.topRight())
                                    : QLineF(axis.topLeft(), axis.bottomRight()));
}

void drawShadow(QPainter& painter, const FormObject& object, const QRectF& box)
{
    const QRectF shadow = box.translated(object.thickness, object.thickness);
    if (object.kind != FormKind::RoundedFrame)
        return painter.fillRect(shadow, Qt::black);
    painter.setPen(Qt::NoPen);
    painter.setBrush(Qt::black);
    painter.drawRoundedRect(shadow, object.cornerWidth / 2.0, object.cornerHeight / 2.0);
}

QRectF indented(QRectF box, const FormObject& object)
{
    using namespace form_text;
    const auto indentIf = [](int flags, int wanted, int indent) {
        return flags & wanted ? indent : 0;
    };
    return box.adjusted(indentIf(object.textFlags, Left | Centre, object.indentX),
                        indentIf(object.vertical, Top | Middle, object.indentY),
                        -double(indentIf(object.textFlags, Right | Centre, object.indentX)),
                        -double(indentIf(object.vertical, Bottom | Middle, object.indentY)));
}

// One character in each box of a comb, as on administrative forms.
void drawBoxedCharacters(QPainter& painter, const Typeface& face, const QRectF& box,
                         const QString& text)
{
    constexpr int MostBoxes = FormObject::TextLimit;
    const double pitch = std::max(face.layOut("W").width, Hairline);
    face.draw(painter, {box.left(), box.bottom() - face.height() + face.ascent()},
              face.layOut(text.left(qsizetype(box.width() / pitch)), pitch));
    painter.setPen(QPen(Qt::black, Hairline));
    painter.drawPolyline(
        QPolygonF({box.topLeft(), box.bottomLeft(), box.bottomRight(), box.topRight()}));
    for (int k = 1; k <= MostBoxes && k * pitch <= box.width(); ++k) {
        const double x = box.left() + k * pitch;
        painter.drawLine(QLineF(x, box.top() + box.height() * 2 / 3, x, box.bottom()));
    }
}

void drawLeader(QPainter& painter, const Typeface& face, char leader, double from, double to,
                double baseline)
{
    const QChar character = fromCp1252(leader);
    const double pitch = std::max(face.layOut("n").width, Hairline);
    const int count = int(std::clamp((to - from) / pitch, 0.0, 1000.0));
    face.draw(painter, {to - count * pitch, baseline},
              face.layOut(QString(count, character), pitch));
}

// A word that is wider than its box is narrowed with all its text, as a single line is.
double narrowingOf(QPainter& painter, const QRectF& box, const QString& text)
{
    double widest = box.width();
    for (const QString& word : text.split(u' '))
        widest = std::max(widest, painter.boundingRect(QRectF(), 0, word).width());
    return std::max(box.width() / std::max(widest, 1.0), NarrowestText);
}

struct TextFit {
    double narrowing = 1;
    double size = 1;

    QRectF areaIn(const QRectF& box) const
    {
        return {0, 0, box.width() / (narrowing * size), box.height() / size};
    }
};

// A paragraph that is too high for its box is narrowed, then made smaller. When that isn't enough
// it is cut at its full size.
std::optional<TextFit> fitOf(QPainter& painter, const QRectF& box, int flags, const QString& text,
                             double narrowing)
{
    constexpr double step = 0.05;
    const auto fits = [&](const TextFit& fit) {
        const QRectF area = fit.areaIn(box);
        return painter.boundingRect(area, flags, text).height() <= area.height();
    };
    for (TextFit fit{narrowing}; fit.narrowing >= NarrowestText; fit.narrowing -= step) {
        if (fits(fit))
            return fit;
    }
    for (TextFit fit{NarrowestText}; fit.size >= SmallestText; fit.size -= step) {
        if (fits(fit))
            return fit;
    }
    return std::nullopt;
}

void drawWrapped(QPainter& painter, const FormObject& object, const Typeface& face,
                 const QRectF& box, const QString& text)
{
    using namespace form_text;
    painter.setFont(face.font());
    int flags = Qt::TextWordWrap;
    flags |= object.textFlags & Right    ? Qt::AlignRight
             : object.textFlags & Centre ? Qt::AlignHCenter
                                         : Qt::AlignLeft;
    const double narrowing = narrowingOf(painter, box, text);
    const std::optional<TextFit> room = fitOf(painter, box, flags, text, narrowing);
    if (room && object.vertical & (Middle | Bottom))
        flags |= object.vertical & Middle ? Qt::AlignVCenter : Qt::AlignBottom;
    const TextFit fit = room.value_or(TextFit{narrowing});
    painter.save();
    painter.translate(box.topLeft());
    painter.scale(fit.narrowing * fit.size, fit.size);
    QRectF used;
    painter.drawText(fit.areaIn(box), flags, text, &used);
    painter.restore();
    if (!object.leader || !(object.textFlags & Left))
        return;
    const double bottom = std::min<double>(box.bottom(), sheetHeight(Orientation::Portrait));
    for (double y = std::max(box.top() + used.bottom() * fit.size, 0.0);
         y + face.height() <= bottom; y += face.height())
        drawLeader(painter, face, object.leader, box.left(), box.right(), y + face.ascent());
}

// Where two lines of about the same width part, rather between words; nothing for a word alone.
std::optional<qsizetype> middleBreak(const Typeface& face, const QString& text)
{
    std::optional<qsizetype> best;
    double narrowest = face.layOut(text).width;
    for (qsizetype at = 1; at < text.size(); ++at) {
        if (text[at - 1] != u' ' && text[at - 1] != u'-')
            continue;
        constexpr double withinAWord = 1.3;
        const double widest = std::max(face.layOut(text.left(at).trimmed()).width,
                                       face.layOut(text.mid(at).trimmed()).width) *
                              (text[at - 1] == u'-' ? withinAWord : 1);
        if (widest < narrowest) {
            narrowest = widest;
            best = at;
        }
    }
    return best;
}

// A long name in a row reads better in two lines of small letters than squeezed into one.
bool drawInTwoLines(QPainter& painter, const FormObject& object, const Typeface& face,
                    const QRectF& box, const QString& text)
{
    constexpr double pitch = 0.85; // of the height of a line, which leaves room for accents
    const std::optional<qsizetype> middle = middleBreak(face, avecEspacesInsecables(text));
    const double size = std::min(box.height() / ((1 + pitch) * face.height()), 1.0);
    if (!middle || size < SmallestText)
        return false;
    const std::array lines{face.layOut(text.left(*middle).trimmed()),
                           face.layOut(text.mid(*middle).trimmed())};
    const double widest = std::max(lines[0].width, lines[1].width) * size;
    if (widest * NarrowestText > box.width())
        return false;
    const double narrowing = std::min(box.width() / widest, 1.0);
    double baseline = box.center().y() - face.height() * size * (1 + pitch) / 2;
    baseline += face.ascent() * size;
    for (const Typeface::Run& line : lines) {
        const double spare = box.width() - line.width * narrowing * size;
        const double indent = object.textFlags & form_text::Right    ? spare
                              : object.textFlags & form_text::Centre ? spare / 2
                                                                     : 0;
        face.draw(painter, {box.left() + indent, baseline}, line, narrowing, size);
        baseline += face.height() * size * pitch;
    }
    return true;
}

void drawSingleLine(QPainter& painter, const FormObject& object, const Typeface& face,
                    const QRectF& box, QString text)
{
    using namespace form_text;
    // A number comes padded to its widest.
    if (object.textFlags & Right) {
        while (text.startsWith(' '))
            text.remove(0, 1);
    }
    Typeface::Run run = face.layOut(text);
    if (run.width * NarrowestText > box.width() && !(object.textFlags & OnFrame) &&
        drawInTwoLines(painter, object, face, box, text))
        return;
    const double narrowing =
        run.width > box.width() ? std::max(box.width() / run.width, NarrowestText) : 1;
    double size = std::clamp(box.width() / std::max(run.width * narrowing, 1.0), SmallestText, 1.0);
    if (run.width * narrowing * size > box.width() + 1) {
        // Cut where it shows: a number that silently lost digits would read as another number. What
        // is left can be read at its full size.
        size = 1;
        const double room = box.width() / (narrowing * size) - face.layOut("…").width;
        const auto cut =
            std::ranges::find_if(run.positions, [&](QPointF at) { return at.x() > room; });
        run = face.layOut(text.left(std::max<qsizetype>(cut - run.positions.begin() - 1, 0)) + "…");
    }
    const double width = run.width * narrowing * size;
    const double spareX = box.width() - width;
    const double spareY = box.height() - face.height() * size;
    const double x = box.left() + (object.textFlags & Right    ? spareX
                                   : object.textFlags & Centre ? spareX / 2
                                                               : 0);
    const bool onFrame = object.textFlags & OnFrame;
    const double top = box.top() + (object.vertical & Top || onFrame ? 0
                                    : object.vertical & Bottom       ? spareY
                                                                     : spareY / 2);
    if (onFrame)
        painter.fillRect(QRectF(x, top, width, face.height()), colourOf(object.background));
    face.draw(painter, {x, top + face.ascent() * size}, run, narrowing, size);
    if (object.leader && object.textFlags & Left && !onFrame)
        drawLeader(painter, face, object.leader, x + width, box.right(), top + face.ascent());
}

// The sides of an object are those of the page. Along a text that climbs, its left is the top of
// the letters and its bottom their beginning; the reverse where the text goes down.
FormObject turned(const FormObject& object)
{
    using namespace form_text;
    const bool climbs = (object.angle % 360 + 360) % 360 < 180;
    const int side = object.textFlags & Right ? 1 : object.textFlags & Centre ? 0 : -1;
    const int height = object.vertical & Top ? -1 : object.vertical & Bottom ? 1 : 0;
    const int across = climbs ? side : -side, along = climbs ? -height : height;
    FormObject shown = object;
    shown.textFlags &= ~(Left | Centre | Right);
    shown.textFlags |= along < 0 ? Left : along > 0 ? Right : Centre;
    shown.vertical = across < 0 ? Top : across > 0 ? Bottom : Middle;
    return shown;
}

void drawText(QPainter& painter, const FormObject& object, const Typeface& face, const QRectF& box,
              const QString& text)
{
    painter.setPen(colourOf(object.colour));
    if (object.kind == FormKind::Variable && object.textFlags & form_text::OnFrame)
        return drawBoxedCharacters(painter, face, box, text);
    QRectF area = indented(box, object);
    if (object.textFlags & form_text::Wrapped)
        return drawWrapped(painter, object, face, area, avecEspacesInsecables(text));
    if (object.angle == 0)
        return drawSingleLine(painter, object, face, area, text);

    painter.save();
    painter.translate(area.center());
    painter.rotate(-object.angle);
    const int tilt = std::abs(object.angle) % 180;
    const bool upright = tilt > 45 && tilt < 135;
    if (upright)
        area = area.transposed();
    area.moveCenter({});
    drawSingleLine(painter, upright ? turned(object) : object, face, area, text);
    painter.restore();
}

} // namespace

QColor colourOf(FormColour number)
{
    static constexpr std::array<QRgb, 20> Palette{0x000000, 0x800000, 0x008000, 0x808000, 0x000080,
                                                  0x800080, 0x008080, 0xC0C0C0, 0xC0DCC0, 0xA6CAF0,
                                                  0xFFFFFF, 0xA0A0A4, 0x808080, 0xFF0000, 0x00FF00,
                                                  0xFFFF00, 0x0000FF, 0xFF00FF, 0x00FFFF, 0xFFFFFF};
    const FormColour colour = CouleurIndice(number);
    if (colour & FormPaletteFlag)
        return Palette[(colour & 0xFF) % Palette.size()];
    return QColor(colour & 0xFF, colour >> 8 & 0xFF, colour >> 16 & 0xFF);
}

double ObjectPainter::draw(QPainter& painter, const FormObject& object, bool oem)
{
    constexpr int IgnoredBlanks = 80;
    QRectF box(object.x, object.y, object.width, object.height);
    if (object.kind == FormKind::Column)
        column_ = box;
    else if (object.marker == ColumnMarker)
        box = QRectF(column_.left() + object.x, column_.top(), object.width, column_.height());
    const bool drawn = object.kind <= FormKind::HiddenText || object.kind == FormKind::RoundedFrame;
    if (!drawn || isSplitMark(object) ||
        (object.text.size() == IgnoredBlanks && object.text.trimmed().isEmpty()))
        return box.bottom();

    if (object.kind == FormKind::Line) {
        drawRule(painter, object, box);
        return box.bottom();
    }
    const QString text = textOf(object, oem);
    const bool titled = object.kind == FormKind::Frame && object.textFlags & form_text::OnFrame;
    // The shadow is part of the object's rectangle.
    const QRectF face = box.adjusted(0, 0, -object.thickness, -object.thickness);
    const QRectF frame = face.adjusted(0, titled ? typefaceOf(object).height() / 2 : 0, 0, 0);
    if (object.thickness > 0)
        drawShadow(painter, object, frame);
    drawBackground(painter, object, frame);
    const QRectF inside = drawBorders(painter, object, frame);
    if (object.kind == FormKind::Picture)
        drawPicture(painter, face, text.trimmed());
    else if (object.kind != FormKind::HiddenText && (!text.isEmpty() || object.leader))
        drawText(painter, object, typefaceOf(object), titled ? face : inside, text);
    return box.bottom();
}

QString ObjectPainter::textOf(const FormObject& object, bool oem) const
{
    const bool converted =
        oem && (object.font.characterSet == FormFont::OemSet || object.kind == FormKind::Variable);
    QString text = converted ? fromCp850(object.text) : fromCp1252(object.text);
    if (variables_ && text.size() >= 2 && text.startsWith(u'$') && text.endsWith(u'$')) {
        const QString name = text.mid(1, text.size() - 2);
        if (const QString value = variables_(name); value != name)
            text = value;
    }
    const bool wrapped = object.textFlags & form_text::Wrapped;
    for (QChar& character : text) {
        if (character < u' ' && !(wrapped && character == u'\n'))
            character = u' ';
    }
    return object.textFlags & form_text::Centre ? text.trimmed() : trimmedRight(text);
}

const Typeface& ObjectPainter::typefaceOf(const FormObject& object)
{
    constexpr int UsualPoints = 10, LargestPoints = 400;
    const FormFont& wanted = object.font;
    const int points = object.size < 10 ? UsualPoints : std::min(object.size / 10, LargestPoints);
    const std::tuple key(wanted.face, wanted.weight, points,
                         wanted.italic | wanted.underline << 1 | wanted.strikeOut << 2);
    if (const auto known = typefaces_.find(key); known != typefaces_.end())
        return known->second;

    QFont font(wanted.face.isEmpty() ? "Liberation Sans" : fromCp1252(wanted.face));
    font.setPixelSize(points * TwipsPerPoint);
    font.setBold(wanted.weight >= QFont::DemiBold);
    font.setItalic(wanted.italic);
    font.setUnderline(wanted.underline);
    font.setStrikeOut(wanted.strikeOut);
    return typefaces_.emplace(key, font).first->second;
}

void ObjectPainter::drawPicture(QPainter& painter, const QRectF& box, const QString& name)
{
    if (name.isEmpty())
        return;
    // A logo comes back on every page, and is then stored once in a PDF; photographs do not.
    if (pictures_.size() >= CacheLimit)
        pictures_.clear();
    if (!pictures_.contains(name))
        pictures_[name].load(productPath(name));
    if (const QImage& picture = pictures_[name]; !picture.isNull())
        painter.drawImage(box, picture);
}

} // namespace ravo
