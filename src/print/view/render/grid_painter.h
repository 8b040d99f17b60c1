// Draws text lines on the character grid, with their frame codes as real lines.
#pragma once

#include "print/job/mask/page_geometry.h"
#include "print/view/render/typeface.h"

namespace ravo {

class GridPainter {
public:
    // Reads the switches "/SANSGRAS", "/EDITION", "/TAILLE=" and "/CARYX=".
    GridPainter();

    // Answers the top of the next line.
    double draw(QPainter& painter, const QByteArray& line, double top, bool oem) const;

private:
    struct Setup {
        QFont font;
        int characterWidth;
    };
    explicit GridPainter(const Setup& setup);
    static Setup setupFromSwitches();

    GridMetrics grid_ = GridMetrics::fromSwitches();
    Typeface face_;
    double narrowing_;
};

} // namespace ravo
