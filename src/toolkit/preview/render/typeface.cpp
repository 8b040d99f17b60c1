#include "toolkit/preview/render/typeface.h"

#include <QGlyphRun>
#include <QPainter>

namespace ravo {

Typeface::Typeface(const QFont& font) : font_(font)
{
    font_.setHintingPreference(QFont::PreferNoHinting);
    font_.setStyleStrategy(
        QFont::StyleStrategy(QFont::PreferNoShaping | QFont::NoSubpixelAntialias));
    raw_ = QRawFont::fromFont(font_);
}

Typeface::Run Typeface::layOut(const QString& text, double pitch) const
{
    Run run;
    run.glyphs = raw_.glyphIndexesForString(text);
    run.positions = raw_.advancesForGlyphIndexes(run.glyphs, QRawFont::UseDesignMetrics);
    for (QPointF& position : run.positions) {
        const double advance = position.x();
        position = {run.width + (pitch > 0 ? (pitch - advance) / 2 : 0), 0};
        run.width += pitch > 0 ? pitch : advance;
    }
    return run;
}

void Typeface::draw(QPainter& painter, QPointF baseline, const Run& run, double narrowing,
                    double size) const
{
    if (run.glyphs.isEmpty())
        return;
    QGlyphRun glyphs;
    glyphs.setRawFont(raw_);
    glyphs.setRawData(run.glyphs.data(), run.positions.data(), int(run.glyphs.size()));
    glyphs.setUnderline(font_.underline());
    glyphs.setStrikeOut(font_.strikeOut());
    if (narrowing == 1 && size == 1)
        return painter.drawGlyphRun(baseline, glyphs);

    const QTransform before = painter.transform();
    painter.setTransform(QTransform(narrowing * size, 0, 0, size, baseline.x(), baseline.y()),
                         true);
    painter.drawGlyphRun({}, glyphs);
    painter.setTransform(before);
}

} // namespace ravo
