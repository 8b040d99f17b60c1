// Draws the letters of a page: ranges of their paragraphs, with the values of their fields.
#pragma once

#include "core/printing/output/spool_reader.h"

#include <QTextDocument>

#include <deque>

class QPainter;

namespace ravo {

class ZonePainter {
public:
    // Answers the zone's bottom. A zone whose document cannot be read draws nothing.
    double draw(QPainter& painter, const TextZone& zone, QPointF at, double width);

private:
    using Range = std::tuple<QString, int, int>; // the document, its first and last paragraphs

    QTextDocument* document(const Range& range);

    // The last few ranges, so that the same pages for the next employee do not read them again.
    std::deque<std::pair<Range, std::unique_ptr<QTextDocument>>> documents_;
};

} // namespace ravo
