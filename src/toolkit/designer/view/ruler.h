// A ruler in centimetres along the work area, with the markers that the user drags to set the
// margins. The horizontal one spans the sheet, the vertical one the current band.
#pragma once

#include "core/printing/form/form.h"

#include <QWidget>

namespace ravo {

class TFormulaire;

class TRegleGraphique : public QWidget {
public:
    TRegleGraphique(TFormulaire& designer, Qt::Orientation orientation);

    // The pointer's place in the current band.
    void SuitSouris(QPoint at);

protected:
    void paintEvent(QPaintEvent*) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent*) override { dragged_.reset(); }

private:
    int along(QPoint point) const { return horizontal_ ? point.x() : point.y(); }
    QPoint pointAt(int along, int across) const;
    int length() const;
    int pixelOf(int twips) const;
    std::array<FormObject::Side, 2> sides() const;
    int markerPixel(FormObject::Side side) const;
    std::optional<FormObject::Side> markerAt(QPoint point) const;
    void drawTicks(QPainter& painter) const;

    TFormulaire& designer_;
    bool horizontal_;
    int pointer_ = -1;
    std::optional<FormObject::Side> dragged_;
};

} // namespace ravo
