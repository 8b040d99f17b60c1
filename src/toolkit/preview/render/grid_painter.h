// Draws text lines on the character grid, with their frame codes as real lines.
#pragma once

#include "core/printing/mask/page_geometry.h"
#include "toolkit/preview/render/typeface.h"

namespace ravo {

class GridPainter {
public:
    // Reads the switches "/SANSGRAS" and "/EDITION".
    explicit GridPainter(const GridMetrics& grid);

    const GridMetrics& metrics() const { return grid_; }

    // Answers the top of the next line.
    double draw(QPainter& painter, const QByteArray& line, double top, int sheetWidth,
                bool oem) const;

private:
    GridMetrics grid_;
    Typeface face_;
    double narrowing_;
};

} // namespace ravo
