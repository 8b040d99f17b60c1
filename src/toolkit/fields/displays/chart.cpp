#include "toolkit/fields/displays/chart.h"

#include <QGraphicsView>

namespace ravo {
namespace {

// The drawing follows the field, not the other way round.
struct Vue : QGraphicsView {
    using QGraphicsView::QGraphicsView;
    QSize sizeHint() const override { return {320, 200}; }
};

} // namespace

TGraph2::TGraph2(TMyMDIChild& ecran, const ScreenItem& item)
    : TEditChamps(ecran, item), scene_(new QGraphicsScene(this)), view_(new Vue(scene_))
{
    view_->setFrameShape(QFrame::NoFrame);
    view_->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    view_->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    view_->setRenderHint(QPainter::Antialiasing);
    view_->setFocusPolicy(Qt::NoFocus);
    view_->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    setEditor(view_);
}

void TGraph2::resizeEvent(QResizeEvent* event)
{
    TEditChamps::resizeEvent(event);
    const QSize size = event->size();
    if (size.isEmpty())
        return;
    const double scale = size.height() / hauteur;
    scene_->setSceneRect(0, 0, size.width() / scale, hauteur);
    view_->setTransform(QTransform::fromScale(scale, scale));
}

} // namespace ravo
