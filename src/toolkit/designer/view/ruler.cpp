#include "toolkit/designer/view/ruler.h"

#include "toolkit/designer/designer.h"
#include "toolkit/designer/view/work_area.h"
#include "toolkit/windows/look/colours.h"

#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>

namespace ravo {

namespace {

constexpr int Thickness = 26, MarkerHalfWidth = 5, MarkerHeight = 8, LabelPixels = 10;
constexpr int Millimetre = 10, Centimetre = 100;

bool isFromEnd(FormObject::Side side)
{
    return side == FormObject::RightSide || side == FormObject::BottomSide;
}

} // namespace

TRegleGraphique::TRegleGraphique(TFormulaire& designer, Qt::Orientation orientation)
    : designer_(designer), horizontal_(orientation == Qt::Horizontal)
{
    setObjectName(horizontal_ ? "horizontal ruler" : "vertical ruler");
    if (horizontal_)
        setFixedHeight(Thickness);
    else
        setFixedWidth(Thickness);
    setMouseTracking(true);
    const TZoneTravail& zone = designer.zone();
    connect(horizontal_ ? zone.horizontalScrollBar() : zone.verticalScrollBar(),
            &QScrollBar::valueChanged, this, [this] { update(); });
}

void TRegleGraphique::SuitSouris(QPoint at)
{
    pointer_ = along(at);
    update();
}

QPoint TRegleGraphique::pointAt(int along, int across) const
{
    return horizontal_ ? QPoint(along, across) : QPoint(across, along);
}

int TRegleGraphique::length() const
{
    if (horizontal_)
        return sheetWidth(designer_.form().page.orientation);
    return designer_.currentBand() ? designer_.currentBand()->height : 0;
}

int TRegleGraphique::pixelOf(int twips) const
{
    const TZoneTravail& zone = designer_.zone();
    return along(zone.toViewport(zone.currentBand(), pointAt(twips, 0)));
}

std::array<FormObject::Side, 2> TRegleGraphique::sides() const
{
    return horizontal_ ? std::array{FormObject::LeftSide, FormObject::RightSide}
                       : std::array{FormObject::TopSide, FormObject::BottomSide};
}

int TRegleGraphique::markerPixel(FormObject::Side side) const
{
    const int margin = std::clamp(twipsOfTenths(designer_.form().page.margins[side]), 0, length());
    return pixelOf(isFromEnd(side) ? length() - margin : margin);
}

std::optional<FormObject::Side> TRegleGraphique::markerAt(QPoint point) const
{
    for (const FormObject::Side side : sides()) {
        if (length() > 0 && std::abs(along(point) - markerPixel(side)) <= MarkerHalfWidth)
            return side;
    }
    return std::nullopt;
}

void TRegleGraphique::paintEvent(QPaintEvent*)
{
    if (length() == 0)
        return;
    QPainter painter(this);
    const auto fill = [&](int from, int to, const QColor& colour) {
        painter.fillRect(QRect(pointAt(from, 2), pointAt(std::max(from, to), Thickness - 1)),
                         colour);
    };
    fill(pixelOf(0), pixelOf(length()), Colour::rule);
    fill(markerPixel(sides()[0]), markerPixel(sides()[1]), Colour::card);
    drawTicks(painter);
    if (pointer_ >= 0 && pointer_ <= length())
        fill(pixelOf(pointer_), pixelOf(pointer_), Colour::alert);

    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(Colour::accent);
    for (const FormObject::Side side : sides()) {
        const int at = markerPixel(side), base = Thickness - MarkerHeight;
        painter.drawPolygon(
            QPolygon({pointAt(at - MarkerHalfWidth, base), pointAt(at + MarkerHalfWidth, base),
                      pointAt(at, Thickness)}));
    }
}

void TRegleGraphique::drawTicks(QPainter& painter) const
{
    QFont small = font();
    small.setPixelSize(LabelPixels);
    painter.setFont(small);
    painter.setPen(Colour::quietText);
    for (int tenths = 0; twipsOfTenths(tenths) < length(); tenths += Millimetre) {
        const int at = pixelOf(twipsOfTenths(tenths));
        const int tick = tenths % Centimetre == 0 ? 8 : tenths % (Centimetre / 2) == 0 ? 5 : 2;
        painter.drawLine(pointAt(at, Thickness - 1 - tick), pointAt(at, Thickness - 1));
        if (tenths % Centimetre == 0)
            painter.drawText(QRect(pointAt(at - LabelPixels, 2), pointAt(at + LabelPixels, 16)),
                             Qt::AlignCenter, QString::number(tenths / Centimetre));
    }
}

void TRegleGraphique::mousePressEvent(QMouseEvent* event)
{
    designer_.TermineSelection();
    dragged_ = markerAt(event->pos());
}

void TRegleGraphique::mouseMoveEvent(QMouseEvent* event)
{
    if (!dragged_ || !(event->buttons() & Qt::LeftButton)) {
        const auto sizing = horizontal_ ? Qt::SplitHCursor : Qt::SplitVCursor;
        return setCursor(markerAt(event->pos()) ? sizing : Qt::ArrowCursor);
    }
    const int twips = (along(event->pos()) - pixelOf(0)) * TwipsPerPixel;
    designer_.form().page.margins[*dragged_] = std::clamp(
        tenthsOfTwips(isFromEnd(*dragged_) ? length() - twips : twips), 0, WidestFormMargin);
    designer_.refresh();
}

} // namespace ravo
