// Draws the pages of a spool, the same way for the screen, a printer and a PDF. It uses no widget,
// and may live on any one thread.
#pragma once

#include "toolkit/preview/render/grid_painter.h"
#include "toolkit/preview/render/object_painter.h"
#include "toolkit/preview/render/zone_painter.h"

#include <QPageLayout>

namespace ravo {

class PagePainter {
public:
    explicit PagePainter(VariableValue variables = {}) : objects_(std::move(variables)) {}

    // The painter's unit is the twip, and its origin the corner of the sheet.
    void draw(QPainter& painter, const SpoolPage& page, Orientation orientation);

private:
    ObjectPainter objects_;
    GridMetrics usualGrid_ = GridMetrics::fromSwitches();
    std::optional<GridPainter> grid_; // its font is loaded only for a page that needs it
    ZonePainter zones_;
};

// The whole A4 sheet, without margins.
QPageLayout sheetLayout(Orientation orientation);

// That of the spool itself when it has one, else `wanted`.
Orientation orientationOf(const SpoolReader& spool, Orientation wanted);

} // namespace ravo
