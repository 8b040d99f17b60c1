#include "toolkit/preview/render/page_painter.h"

#include <QPainter>

namespace ravo {

void PagePainter::draw(QPainter& painter, const SpoolPage& page, Orientation orientation)
{
    const GridMetrics metrics = page.grid ? *page.grid : usualGrid_;
    double y = metrics.top;
    // A letter goes under the last object, as wide as it.
    double left = GridLeft, width = sheetWidth(orientation) - 2 * GridLeft;
    for (const PageItem& item : page.items) {
        if (const auto* object = std::get_if<FormObject>(&item)) {
            y = objects_.draw(painter, *object, page.oem);
            left = object->x;
            width = object->width;
        } else if (const auto* zone = std::get_if<TextZone>(&item)) {
            y = zones_.draw(painter, *zone, {left, y}, width);
        } else if (y < sheetHeight(orientation)) {
            if (!grid_ || grid_->metrics() != metrics)
                grid_.emplace(metrics);
            y = grid_->draw(painter, std::get<QByteArray>(item), y, sheetWidth(orientation),
                            page.oem);
        }
    }
}

QPageLayout sheetLayout(Orientation orientation)
{
    return {QPageSize(QPageSize::A4),
            orientation == Orientation::Paysage ? QPageLayout::Landscape : QPageLayout::Portrait,
            QMarginsF()};
}

Orientation orientationOf(const SpoolReader& spool, Orientation wanted)
{
    return spool.landscape() ? Orientation::Paysage : wanted;
}

} // namespace ravo
