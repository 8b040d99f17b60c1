// The scrolling area where the bands of the designer's form stand one under the other. It keeps the
// current band and the selection, which lies within that band, and turns the mouse into edits.
#pragma once

#include "core/printing/form/editing.h"
#include "toolkit/preview/render/object_painter.h"

#include <QGraphicsView>

namespace ravo {

class TBandeGraphique;
class TFormulaire;
class TObjetSelectionnee;

class TZoneTravail : public QGraphicsView {
public:
    explicit TZoneTravail(TFormulaire& designer);
    ~TZoneTravail() override;

    // Makes the items follow the form.
    void Reorganise();
    // Before another form is shown.
    void Vide();

    int currentBand() const { return current_; }
    void showCurrentBand();
    // What is being dragged may be about to go.
    void endDrag() { drag_.reset(); }
    ObjectRanks selection() const;
    bool hasSelection() const { return selected_; }
    void select(int band, const ObjectRanks& ranks);

    // A point of a band, in the pixels of the viewport.
    QPoint toViewport(int band, QPoint twips) const;
    ObjectPainter& painter() { return painter_; }

    QSize sizeHint() const override;

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    // What lies under the pointer.
    struct Target {
        enum Kind { Outside, Band, Grip, Object, Handle, Separator };
        Kind kind = Outside;
        int band = 0;
        int object = 0;
        int cell = 0;
        Qt::Edges edges{};
    };

    struct Drag {
        Target target;
        QPoint from; // in the band
        QRect start; // of what is dragged
        bool begun = false;
    };

    Target targetAt(QPoint pixel) const;
    std::optional<Target> objectAt(QPoint pixel) const;
    QPoint inBand(int band, QPoint pixel) const;
    Qt::CursorShape cursorFor(const Target& target) const;
    void pressObject(const Target& target, bool toggling);
    QRect draggedRect(const Target& target) const;
    void dragTo(QPoint at, bool snapping);
    void selectionChanged();

    TFormulaire& designer_;
    ObjectPainter painter_{{}};
    QGraphicsScene scene_;
    std::vector<TBandeGraphique*> bands_;
    TObjetSelectionnee* handles_;
    int current_ = 0;
    bool selected_ = false;
    std::optional<Drag> drag_;
};

} // namespace ravo
