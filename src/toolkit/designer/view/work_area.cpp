#include "toolkit/designer/view/work_area.h"

#include "core/runtime/texts.h"
#include "toolkit/designer/commands.h"
#include "toolkit/designer/designer.h"
#include "toolkit/designer/view/scene_items.h"
#include "toolkit/windows/look/colours.h"

#include <QMouseEvent>
#include <QScrollBar>

namespace ravo {

namespace {

constexpr int SurroundPixels = 16;
// How far from a thin thing the pointer may be, and how far it moves before a click is a drag.
constexpr int ReachPixels = 2;
constexpr int Reach = ReachPixels * TwipsPerPixel;

QRect resized(const QRect& start, Qt::Edges edges, QPoint shift, QSize grid)
{
    int left = start.x(), top = start.y();
    int right = left + start.width(), bottom = top + start.height();
    if (edges & Qt::LeftEdge)
        left =
            std::max(std::min(snapped(left + shift.x(), grid.width()), right - TwipsPerPixel), 0);
    if (edges & Qt::TopEdge)
        top =
            std::max(std::min(snapped(top + shift.y(), grid.height()), bottom - TwipsPerPixel), 0);
    if (edges & Qt::RightEdge)
        right = snapped(right + shift.x(), grid.width());
    if (edges & Qt::BottomEdge)
        bottom = snapped(bottom + shift.y(), grid.height());
    return {left, top, right - left, bottom - top};
}

Qt::CursorShape sizingCursor(Qt::Edges edges)
{
    if (!(edges & (Qt::TopEdge | Qt::BottomEdge)))
        return Qt::SizeHorCursor;
    if (!(edges & (Qt::LeftEdge | Qt::RightEdge)))
        return Qt::SizeVerCursor;
    return edges.testFlag(Qt::LeftEdge) == edges.testFlag(Qt::TopEdge) ? Qt::SizeFDiagCursor
                                                                       : Qt::SizeBDiagCursor;
}

} // namespace

TZoneTravail::TZoneTravail(TFormulaire& designer)
    : designer_(designer), handles_(new TObjetSelectionnee)
{
    // Items move all the time, and there are too few for an index to pay.
    scene_.setItemIndexMethod(QGraphicsScene::NoIndex);
    scene_.addItem(handles_);
    setScene(&scene_);
    scale(1.0 / TwipsPerPixel, 1.0 / TwipsPerPixel);
    setAlignment(Qt::AlignLeft | Qt::AlignTop);
    setBackgroundBrush(Colour::workspace);
    setFrameShape(QFrame::NoFrame);
    setDragMode(RubberBandDrag);
    setViewportUpdateMode(SmartViewportUpdate);
    viewport()->setMouseTracking(true);
    connect(&scene_, &QGraphicsScene::selectionChanged, this, &TZoneTravail::selectionChanged);
}

TZoneTravail::~TZoneTravail()
{
    scene_.disconnect(this);
}

QSize TZoneTravail::sizeHint() const
{
    constexpr int Height = 360;
    return {sheetWidth(Orientation::Portrait) / TwipsPerPixel + 3 * SurroundPixels, Height};
}

void TZoneTravail::Vide()
{
    select(0, {});
    drag_.reset();
    painter_ = ObjectPainter({});
    verticalScrollBar()->setValue(verticalScrollBar()->minimum());
}

void TZoneTravail::Reorganise()
{
    const Form& form = designer_.form();
    if (bands_.size() != form.bands.size())
        viewport()->update();
    {
        const QSignalBlocker untilTheEnd(scene_);
        for (; bands_.size() > form.bands.size(); bands_.pop_back())
            delete bands_.back();
        while (bands_.size() < form.bands.size())
            scene_.addItem(bands_.emplace_back(
                new TBandeGraphique(painter_, designer_.options().blockBandsOnly)));
        current_ = std::max(std::min(current_, int(bands_.size()) - 1), 0);

        int top = 0;
        for (int rank = 0; TBandeGraphique * band : bands_) {
            band->follow(form.bands[rank], form.page);
            band->setCurrent(rank++ == current_);
            band->setPos(0, top);
            top += snapped(int(band->boundingRect().height()), TwipsPerPixel);
        }
        constexpr int Surround = SurroundPixels * TwipsPerPixel;
        const QRectF sheet(0, 0, sheetWidth(form.page.orientation), top);
        setSceneRect(sheet.adjusted(-Surround, -Surround, Surround, 4 * Surround));
    }
    selectionChanged();
}

void TZoneTravail::showCurrentBand()
{
    ensureVisible(bands_[current_], 0, SurroundPixels);
}

// --- The selection

ObjectRanks TZoneTravail::selection() const
{
    ObjectRanks ranks;
    if (current_ >= int(bands_.size()))
        return ranks;
    for (const TObjetGraphique* object : bands_[current_]->objects()) {
        if (object->isSelected())
            ranks.push_back(object->rank());
    }
    return ranks;
}

void TZoneTravail::select(int band, const ObjectRanks& ranks)
{
    {
        const QSignalBlocker untilTheEnd(scene_);
        scene_.clearSelection();
        current_ = band;
        for (int rank = 0; TBandeGraphique * each : bands_)
            each->setCurrent(rank++ == band);
        for (const int rank : ranks)
            bands_[band]->objects()[rank]->setSelected(true);
    }
    selectionChanged();
}

void TZoneTravail::selectionChanged()
{
    std::vector<QRectF> rects;
    for (const int rank : selection())
        rects.push_back(bands_[current_]->mapRectToScene(
            designer_.form().bands[current_].objects[rank].rect()));
    selected_ = !rects.empty();
    handles_->follow(std::move(rects));
    designer_.showSelection();
}

// --- What is where

QPoint TZoneTravail::toViewport(int band, QPoint twips) const
{
    return mapFromScene(band < int(bands_.size()) ? bands_[band]->mapToScene(twips) : twips);
}

QPoint TZoneTravail::inBand(int band, QPoint pixel) const
{
    return bands_[band]->mapFromScene(mapToScene(pixel)).toPoint();
}

std::optional<TZoneTravail::Target> TZoneTravail::objectAt(QPoint pixel) const
{
    for (const int reach : {0, ReachPixels}) {
        for (QGraphicsItem* item :
             items(QRect(pixel, pixel).adjusted(-reach, -reach, reach, reach))) {
            const auto* object = dynamic_cast<TObjetGraphique*>(item);
            if (!object)
                continue;
            Target target{Target::Object,
                          int(std::ranges::find(bands_, item->parentItem()) - bands_.begin()),
                          object->rank()};
            const TObjetItem& column = designer_.form().bands[target.band].objects[target.object];
            const int x = inBand(target.band, pixel).x() - column.object.x;
            const auto cell = std::ranges::find_if(column.cells, [x](const TObjetItem& each) {
                return std::abs(each.object.x + each.object.width - x) <= Reach;
            });
            if (cell != column.cells.end())
                target.kind = Target::Separator;
            target.cell = int(cell - column.cells.begin());
            return target;
        }
    }
    return std::nullopt;
}

TZoneTravail::Target TZoneTravail::targetAt(QPoint pixel) const
{
    const QPointF point = mapToScene(pixel);
    if (const Qt::Edges edges = handles_->edgesAt(point); edges && !designer_.tool())
        return {.kind = Target::Handle, .band = current_, .edges = edges};
    Target target;
    for (int rank = 0; rank < int(bands_.size()); ++rank) {
        const QRectF band = bands_[rank]->sceneBoundingRect();
        if (band.contains(point))
            target = {point.y() >= band.bottom() - TBandeGraphique::GripHeight ? Target::Grip
                                                                               : Target::Band,
                      rank};
    }
    return target.kind == Target::Grip || designer_.tool() ? target
                                                           : objectAt(pixel).value_or(target);
}

Qt::CursorShape TZoneTravail::cursorFor(const Target& target) const
{
    switch (target.kind) {
    case Target::Grip:
        return Qt::SplitVCursor;
    case Target::Separator:
        return Qt::SplitHCursor;
    case Target::Handle:
        return sizingCursor(target.edges);
    case Target::Object:
        return Qt::SizeAllCursor;
    default:
        return designer_.tool() ? Qt::CrossCursor : Qt::ArrowCursor;
    }
}

// --- The mouse

void TZoneTravail::mousePressEvent(QMouseEvent* event)
{
    drag_.reset();
    if (event->button() != Qt::LeftButton)
        return;
    const Target target = targetAt(event->pos());
    if (target.kind == Target::Outside)
        return select(current_, {});
    const QPoint at = inBand(target.band, event->pos());
    if (target.kind == Target::Band && designer_.tool())
        return designer_.CreeObjet(target.band, at);
    if (target.kind == Target::Band) {
        select(target.band, {});
        return QGraphicsView::mousePressEvent(event);
    }
    if (target.kind == Target::Grip)
        select(target.band, {});
    else if (target.kind != Target::Handle)
        pressObject(target, event->modifiers() & Qt::ControlModifier);
    drag_ = {target, at, draggedRect(target)};
}

void TZoneTravail::pressObject(const Target& target, bool toggling)
{
    ObjectRanks ranks = target.band == current_ ? selection() : ObjectRanks();
    const bool held = std::ranges::count(ranks, target.object) > 0;
    if (toggling && held)
        std::erase(ranks, target.object);
    else if (toggling)
        ranks.push_back(target.object);
    else if (!held)
        ranks = {target.object};
    select(target.band, ranks);
}

QRect TZoneTravail::draggedRect(const Target& target) const
{
    const FormBand& band = designer_.form().bands[target.band];
    if (target.kind == Target::Grip)
        return {0, 0, 0, band.height};
    return target.kind == Target::Separator ? band.objects[target.object].cells[target.cell].rect()
                                            : boundsOf(band, selection());
}

void TZoneTravail::mouseMoveEvent(QMouseEvent* event)
{
    if (bands_.empty())
        return;
    const QPoint at = inBand(current_, event->pos());
    if (!(event->buttons() & Qt::LeftButton)) {
        drag_.reset();
        viewport()->setCursor(cursorFor(targetAt(event->pos())));
    }
    if (drag_)
        dragTo(at, event->modifiers() & Qt::ControlModifier);
    else
        QGraphicsView::mouseMoveEvent(event);
    designer_.SuitSouris(at);
}

void TZoneTravail::dragTo(QPoint at, bool snapping)
{
    auto& [target, from, start, begun] = *drag_;
    begun = begun || (at - from).manhattanLength() > Reach;
    if (!begun)
        return;
    FormBand& band = designer_.form().bands[target.band];
    const FormPage& page = designer_.form().page;
    const QSize grid = snapping ? QSize(page.gridX, page.gridY) : QSize(0, 0);
    // The pointer takes nothing out of its band.
    const QPoint shift = QPoint(std::clamp(at.x(), 0, sheetWidth(page.orientation)),
                                std::min(at.y(), std::max(band.height, from.y()))) -
                         from;
    const QPoint corner = start.topLeft() + shift;
    if (target.kind == Target::Grip)
        band.height =
            std::clamp(start.height() + at.y() - from.y(), 0, sheetHeight(page.orientation));
    else if (target.kind == Target::Separator)
        setCellWidth(band.objects[target.object], target.cell, start.width() + shift.x());
    else if (target.kind == Target::Handle)
        setBounds(band, selection(), resized(start, target.edges, shift, grid), page);
    else
        setBounds(
            band, selection(),
            {{snapped(corner.x(), grid.width()), snapped(corner.y(), grid.height())}, start.size()},
            page);
    Reorganise();
}

void TZoneTravail::mouseReleaseEvent(QMouseEvent* event)
{
    if (!std::exchange(drag_, std::nullopt))
        QGraphicsView::mouseReleaseEvent(event);
}

void TZoneTravail::mouseDoubleClickEvent(QMouseEvent* event)
{
    const Target target = targetAt(event->pos());
    if (event->button() != Qt::LeftButton || event->modifiers() || designer_.tool() ||
        target.kind == Target::Outside)
        return mousePressEvent(event);
    drag_.reset();
    const bool onBand = target.kind == Target::Band || target.kind == Target::Grip;
    designer_.Commande(onBand ? form_command::BandProperties : form_command::Properties);
}

void TZoneTravail::contextMenuEvent(QContextMenuEvent* event)
{
    if (bands_.empty())
        return;
    if (event->reason() == QContextMenuEvent::Mouse) {
        const Target target = targetAt(event->pos());
        if (target.kind == Target::Object || target.kind == Target::Separator)
            pressObject(target, false);
        else if (target.kind != Target::Handle)
            select(target.kind == Target::Outside ? current_ : target.band, {});
    }
    drag_.reset();
    designer_.showMenu(event->globalPos());
}

void TZoneTravail::keyPressEvent(QKeyEvent* event)
{
    const bool arrow = event->key() >= Qt::Key_Left && event->key() <= Qt::Key_Down;
    if (!designer_.usesKey(*event) || (arrow && !selected_))
        return QGraphicsView::keyPressEvent(event);
    endDrag();
    designer_.pressKey(*event);
}

void TZoneTravail::paintEvent(QPaintEvent* event)
{
    QGraphicsView::paintEvent(event);
    if (!bands_.empty())
        return;
    QPainter painter(viewport());
    painter.setPen(Colour::quietText);
    painter.drawText(viewport()->rect(), Qt::AlignCenter | Qt::TextWordWrap,
                     programText(u"FORVID"));
}

} // namespace ravo
