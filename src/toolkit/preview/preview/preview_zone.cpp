#include "toolkit/preview/preview/preview_zone.h"

#include "toolkit/preview/spool_renderer.h"

#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>

namespace ravo {

namespace {

constexpr int DeskMargin = 14;
constexpr int ShadowWidth = 3;
constexpr int ScrollStep = 32;

} // namespace

TPreviewZone::TPreviewZone(TRealPrint& renderer, QWidget* parent)
    : QAbstractScrollArea(parent), renderer_(renderer)
{
    setFocusPolicy(Qt::StrongFocus);
    setContextMenuPolicy(Qt::CustomContextMenu);
}

bool TPreviewZone::ChargePage(int numero)
{
    page_ = renderer_.LitPage(numero);
    number_ = numero;
    adjustScrollBars();
    verticalScrollBar()->setValue(0);
    return page_.has_value();
}

void TPreviewZone::FixeZoom(int pourcentage)
{
    zoom_ = pourcentage;
    adjustScrollBars();
}

double TPreviewZone::pixelsPerTwip() const
{
    if (zoom_ != WholePage)
        return zoom_ / 100.0 * logicalDpiX() / TwipsPerInch;
    const QSizeF room = maximumViewportSize() - QSize(2, 2) * DeskMargin;
    return std::max(0.001, std::min(room.width() / sheetWidth(renderer_.orientation()),
                                    room.height() / sheetHeight(renderer_.orientation())));
}

QSize TPreviewZone::sheetSize() const
{
    return QSize(sheetWidth(renderer_.orientation()), sheetHeight(renderer_.orientation())) *
           pixelsPerTwip();
}

void TPreviewZone::adjustScrollBars()
{
    const QSize wanted = page_ ? sheetSize() + QSize(2, 2) * DeskMargin : QSize();
    const auto adjust = [](QScrollBar* bar, int length, int visible) {
        bar->setRange(0, std::max(length - visible, 0));
        bar->setPageStep(visible);
        bar->setSingleStep(ScrollStep);
    };
    adjust(horizontalScrollBar(), wanted.width(), viewport()->width());
    adjust(verticalScrollBar(), wanted.height(), viewport()->height());
    viewport()->update();
}

void TPreviewZone::paintEvent(QPaintEvent*)
{
    QPainter painter(viewport());
    painter.fillRect(viewport()->rect(), palette().mid());
    if (!page_)
        return;
    const QSize spare = viewport()->size() - sheetSize();
    const QRect sheet(
        QPoint(std::max(spare.width() / 2, DeskMargin) - horizontalScrollBar()->value(),
               std::max(spare.height() / 2, DeskMargin) - verticalScrollBar()->value()),
        sheetSize());
    painter.fillRect(sheet.translated(ShadowWidth, ShadowWidth), palette().dark());
    painter.fillRect(sheet.adjusted(-1, -1, 1, 1),
                     hasFocus() ? palette().highlight() : palette().dark());
    painter.fillRect(sheet, Qt::white);

    painter.setClipRect(sheet);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    painter.translate(sheet.topLeft());
    painter.scale(pixelsPerTwip(), pixelsPerTwip());
    renderer_.DessinePage(painter, *page_);
}

void TPreviewZone::resizeEvent(QResizeEvent*)
{
    adjustScrollBars();
}

void TPreviewZone::mousePressEvent(QMouseEvent* event)
{
    if (event->button() == Qt::LeftButton && !(event->modifiers() & Qt::ControlModifier) && clicked)
        clicked();
}

void TPreviewZone::wheelEvent(QWheelEvent* event)
{
    const QScrollBar* bar = verticalScrollBar();
    const int turn = event->angleDelta().y();
    const int edge = turn > 0 ? bar->minimum() : bar->maximum();
    // Only a whole notch turns the page: a touchpad would leaf through the document.
    if (std::abs(turn) >= QWheelEvent::DefaultDeltasPerStep && bar->value() == edge &&
        wheeledPastEdge)
        wheeledPastEdge(turn > 0 ? -1 : 1);
    else
        QAbstractScrollArea::wheelEvent(event);
}

} // namespace ravo
