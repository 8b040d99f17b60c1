#include "toolkit/designer/view/scene_items.h"

#include "core/platform/code_pages.h"
#include "core/printing/form/form_writing.h"
#include "core/runtime/choice_tables.h"
#include "core/runtime/texts.h"
#include "toolkit/windows/look/colours.h"

#include <QApplication>
#include <QPainter>
#include <QStyleOptionGraphicsItem>

namespace ravo {

namespace {

constexpr int BandKindTable = 7400;
constexpr int NumberPixels = 9, TitlePixels = 11;

QPen guidePen(const QColor& colour, Qt::PenStyle style = Qt::SolidLine)
{
    return QPen(colour, 0, style);
}

// In the interface's font, which keeps its size in pixels.
void drawCaption(QPainter& painter, const QRectF& box, int alignment, const QString& text,
                 int pixels)
{
    QFont font = QApplication::font();
    font.setPixelSize(pixels);
    painter.save();
    painter.scale(TwipsPerPixel, TwipsPerPixel);
    painter.setFont(font);
    painter.drawText(QRectF(box.topLeft() / TwipsPerPixel, box.size() / TwipsPerPixel),
                     alignment | Qt::TextDontClip, text);
    painter.restore();
}

void drawNumber(QPainter& painter, const QRectF& box, Qt::AlignmentFlag edge, int number)
{
    painter.setPen(Colour::accent);
    drawCaption(painter, box.adjusted(0, 0, -TwipsPerPixel, 0), Qt::AlignRight | edge,
                QString::number(number), NumberPixels);
}

// How far a text that is too large for its object, or is turned, may be painted outside it.
int overflowOf(const FormObject& object)
{
    constexpr int ForNumbers = 20 * TwipsPerPixel, TwipsPerTenthOfPoint = 3;
    const int turned = object.angle == 0 ? 0 : std::max(object.width, object.height);
    return ForNumbers + turned + std::clamp(object.size, 0, 4000) * TwipsPerTenthOfPoint +
           std::abs(object.indentX) + std::abs(object.indentY);
}

} // namespace

// --- Objects

TObjetGraphique::TObjetGraphique(QGraphicsItem& band, int rank, ObjectPainter& objects)
    : QGraphicsItem(&band), rank_(rank), objects_(objects)
{
    setAcceptedMouseButtons(Qt::NoButton);
}

void TObjetGraphique::follow(const TObjetItem& item, const FormPage& page)
{
    setPos(item.object.x, item.object.y);
    TObjetItem shown = item;
    shown.object.x = shown.object.y = 0;
    if (shown == item_ && page == page_)
        return;
    prepareGeometryChange();
    item_ = std::move(shown);
    page_ = page;
    int overflow = overflowOf(item_.object);
    for (const TObjetItem& cell : item_.cells)
        overflow = std::max(overflow, overflowOf(cell.object));
    painted_ = QRectF(item_.rect()).normalized().adjusted(-overflow, -overflow, overflow, overflow);
    update();
}

QPainterPath TObjetGraphique::shape() const
{
    QPainterPath path;
    path.addRect(item_.rect());
    return path;
}

void TObjetGraphique::paint(QPainter* painter, const QStyleOptionGraphicsItem*, QWidget*)
{
    const QRectF box = item_.rect();
    const bool numbered = page_.shows(FormPage::Numbers);
    if (item_.is(FormKind::PageBreak))
        drawPageBreak(*painter, box);
    else
        drawObject(*painter, item_.object, box);
    for (int number = 0; const TObjetItem& cell : item_.cells) {
        const QRectF cellBox(cell.object.x, 0, cell.object.width, box.height());
        drawObject(*painter, cell.object, cellBox);
        if (numbered)
            drawNumber(*painter, cellBox, Qt::AlignBottom, ++number);
    }
    if (numbered)
        drawNumber(*painter, box, Qt::AlignTop, rank_ + 1);
}

void TObjetGraphique::drawObject(QPainter& painter, FormObject object, const QRectF& box)
{
    // The outline goes first and a little outside, so that it hides no border.
    if (page_.shows(FormPage::Outlines) && object.kind != FormKind::Column) {
        painter.setRenderHint(QPainter::Antialiasing, false);
        painter.setPen(guidePen(Colour::disabledText, Qt::DotLine));
        painter.setBrush(Qt::NoBrush);
        painter.drawRect(box.adjusted(-TwipsPerPixel, -TwipsPerPixel, 0, 0));
    }
    if (object.kind == FormKind::Variable)
        object.text = variableLabel(object, page_);
    painter.setRenderHint(QPainter::Antialiasing,
                          object.kind == FormKind::Line || object.kind == FormKind::RoundedFrame);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    objects_.draw(painter, object, false);
}

void TObjetGraphique::drawPageBreak(QPainter& painter, const QRectF& box)
{
    constexpr int MarkWidth = 90 * TwipsPerPixel;
    const QPointF middle = box.center();
    painter.setPen(guidePen(colourOf(item_.object.colour), Qt::DashLine));
    painter.drawLine(QLineF(0, middle.y(), middle.x() - MarkWidth / 2, middle.y()));
    painter.drawLine(QLineF(middle.x() + MarkWidth / 2, middle.y(), box.right(), middle.y()));
    drawCaption(painter, box, Qt::AlignCenter, programText(u"FORSAU"), TitlePixels);
}

// --- Bands

TBandeGraphique::TBandeGraphique(ObjectPainter& objects, bool marginsOnBlocks)
    : painter_(objects), marginsOnBlocks_(marginsOnBlocks)
{
    setAcceptedMouseButtons(Qt::NoButton);
    setFlag(ItemUsesExtendedStyleOption);
}

void TBandeGraphique::follow(const FormBand& band, const FormPage& page)
{
    QString title = LibelleCodeTable(BandKindTable, int(band.kind) + 1).trimmed();
    if (page.shows(FormPage::Labels) && !band.title.isEmpty())
        title += " : " + fromCp1252(band.title);
    if (band.flags & FormBand::Fixed)
        title += programText(u"FORFIX").arg(tenthsOfTwips(band.position));
    if (page != page_ || band.height != height_ || title != title_) {
        prepareGeometryChange();
        page_ = page;
        kind_ = band.kind;
        height_ = band.height;
        title_ = title;
        update();
    }

    for (; objects_.size() > band.objects.size(); objects_.pop_back())
        delete objects_.back();
    while (objects_.size() < band.objects.size()) {
        objects_.push_back(new TObjetGraphique(*this, int(objects_.size()), painter_));
        objects_.back()->setFlag(ItemIsSelectable, current_);
    }
    for (TObjetGraphique* object : objects_)
        object->follow(band.objects[object->rank()], page);
}

void TBandeGraphique::setCurrent(bool current)
{
    if (std::exchange(current_, current) == current)
        return;
    for (TObjetGraphique* object : objects_)
        object->setFlag(ItemIsSelectable, current);
    // Objects that overflow the band stay within reach.
    setZValue(current);
    update();
}

void TBandeGraphique::paint(QPainter* painter, const QStyleOptionGraphicsItem* option, QWidget*)
{
    painter->fillRect(sheet(), Qt::white);
    if (page_.shows(FormPage::Grid))
        drawGrid(*painter, option->exposedRect & sheet());
    if (page_.shows(FormPage::Margins))
        drawMargins(*painter);
    drawStrip(*painter);
}

void TBandeGraphique::drawGrid(QPainter& painter, const QRectF& exposed) const
{
    // Closer dots would only grey the page.
    const auto pitch = [](int step) {
        constexpr int Closest = 3 * TwipsPerPixel, WithoutGrid = 10;
        step = step > 0 ? step : twipsOfTenths(WithoutGrid);
        return step * ((Closest + step - 1) / step);
    };
    const int stepX = pitch(page_.gridX), stepY = pitch(page_.gridY);
    QPolygon dots;
    for (int y = std::max(int(exposed.top()) / stepY, 1) * stepY; y <= exposed.bottom();
         y += stepY) {
        for (int x = std::max(int(exposed.left()) / stepX, 1) * stepX; x <= exposed.right();
             x += stepX)
            dots.append({x, y});
    }
    painter.setPen(guidePen(Colour::outline));
    painter.drawPoints(dots);
}

void TBandeGraphique::drawMargins(QPainter& painter) const
{
    const auto margin = [this](FormObject::Side side) {
        return twipsOfTenths(page_.margins[side]);
    };
    const bool block = kind_ == BandKind::Block && marginsOnBlocks_;
    const double width = sheet().width();
    const auto across = [&](bool shown, int y) {
        if (shown && y >= 0 && y <= height_)
            painter.drawLine(QLineF(0, y, width, y));
    };
    painter.setPen(guidePen(Colour::accent, Qt::DotLine));
    for (const double x :
         {double(margin(FormObject::LeftSide)), width - margin(FormObject::RightSide)})
        painter.drawLine(QLineF(x, 0, x, height_));
    across(block || kind_ == BandKind::Header, margin(FormObject::TopSide));
    across(block || kind_ == BandKind::Join, height_ - margin(FormObject::BottomSide));
}

void TBandeGraphique::drawStrip(QPainter& painter) const
{
    constexpr int Padding = 8 * TwipsPerPixel;
    const QRectF strip(0, height_, sheet().width(), StripHeight);
    painter.fillRect(strip, current_ ? Colour::accent : Colour::outline);
    painter.setPen(current_ ? Colour::card : Colour::text);
    const QRectF inside = strip.adjusted(Padding, 0, -Padding, 0);
    drawCaption(painter, inside, Qt::AlignVCenter, title_, TitlePixels);
    drawCaption(painter, inside, Qt::AlignVCenter | Qt::AlignRight,
                QString::number(tenthsOfTwips(height_)), TitlePixels);
}

// --- The selection

TObjetSelectionnee::TObjetSelectionnee()
{
    constexpr int AboveBands = 2;
    setAcceptedMouseButtons(Qt::NoButton);
    setZValue(AboveBands);
}

void TObjetSelectionnee::follow(std::vector<QRectF> objects)
{
    if (objects == objects_)
        return;
    prepareGeometryChange();
    objects_ = std::move(objects);
    bounds_ = {};
    for (const QRectF& object : objects_)
        bounds_ |= object;
    update();
}

Qt::Edges TObjetSelectionnee::edgesAt(QPointF point) const
{
    Qt::Edges edges;
    if (objects_.size() != 1 ||
        !bounds_.adjusted(-HandleSize, -HandleSize, HandleSize, HandleSize).contains(point))
        return edges;
    return edges.setFlag(Qt::LeftEdge, point.x() < bounds_.left())
        .setFlag(Qt::RightEdge, point.x() > bounds_.right())
        .setFlag(Qt::TopEdge, point.y() < bounds_.top())
        .setFlag(Qt::BottomEdge, point.y() > bounds_.bottom());
}

QRectF TObjetSelectionnee::boundingRect() const
{
    constexpr int Margin = HandleSize + 2 * TwipsPerPixel;
    return bounds_.adjusted(-Margin, -Margin, Margin, Margin);
}

void TObjetSelectionnee::paint(QPainter* painter, const QStyleOptionGraphicsItem*, QWidget*)
{
    painter->setPen(guidePen(Colour::accent));
    painter->drawRects(objects_.data(), int(objects_.size()));
    if (objects_.size() != 1) {
        painter->setPen(guidePen(Colour::accent, Qt::DashLine));
        constexpr int Gap = HandleSize / 2;
        if (!objects_.empty())
            painter->drawRect(bounds_.adjusted(-Gap, -Gap, Gap, Gap));
        return;
    }
    const QPointF middle = bounds_.center() - QPointF(HandleSize, HandleSize) / 2;
    for (const double x : {bounds_.left() - HandleSize, middle.x(), bounds_.right()}) {
        for (const double y : {bounds_.top() - HandleSize, middle.y(), bounds_.bottom()}) {
            if (QPointF(x, y) != middle)
                painter->fillRect(QRectF(x, y, HandleSize, HandleSize), Colour::accent);
        }
    }
}

} // namespace ravo
