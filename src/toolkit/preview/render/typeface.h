// A font at one size, which measures and draws texts glyph by glyph. The texts of a spool need no
// shaping, and skipping it is what makes long documents quick.
#pragma once

#include <QFont>
#include <QRawFont>

class QPainter;

namespace ravo {

class Typeface {
public:
    // The font's pixel size is in twips.
    explicit Typeface(const QFont& font);

    struct Run {
        QList<quint32> glyphs;
        QList<QPointF> positions;
        double width = 0;
    };

    // With a pitch, every character takes that width.
    Run layOut(const QString& text, double pitch = 0) const;
    void draw(QPainter& painter, QPointF baseline, const Run& run, double narrowing = 1,
              double size = 1) const;

    const QFont& font() const { return font_; }
    double ascent() const { return raw_.ascent(); }
    double height() const { return raw_.ascent() + raw_.descent(); }

private:
    QFont font_;
    QRawFont raw_;
};

} // namespace ravo
