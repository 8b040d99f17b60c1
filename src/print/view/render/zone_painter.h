// Composes and draws the word-processing zones of a page.
//
// A zone's document is rich text (HTML) in which "{11}" marks the field that the spool numbers 1.
#pragma once

#include "print/job/output/spool_reader.h"

#include <QTextDocument>

#include <deque>

class QPainter;

namespace ravo {

class ZonePainter {
public:
    // Answers the zone's bottom. A zone whose document cannot be read draws nothing.
    double draw(QPainter& painter, const TextZone& zone, double top, double width);

private:
    QTextDocument* document(const QString& name);

    // The last few documents, so that turning pages does not read them again.
    std::deque<std::pair<QString, std::unique_ptr<QTextDocument>>> documents_;
};

} // namespace ravo
