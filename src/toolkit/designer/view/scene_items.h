// What the work area shows: bands, their objects and the handles of the selection. Each item keeps
// a copy of what it draws, and is painted again only when that changes. The unit is the twip.
#pragma once

#include "core/printing/form/form.h"
#include "toolkit/preview/render/object_painter.h"

#include <QGraphicsItem>

namespace ravo {

class TObjetGraphique : public QGraphicsItem {
public:
    TObjetGraphique(QGraphicsItem& band, int rank, ObjectPainter& objects);

    int rank() const { return rank_; }
    void follow(const TObjetItem& item, const FormPage& page);

    QRectF boundingRect() const override { return painted_; }
    QPainterPath shape() const override;
    void paint(QPainter* painter, const QStyleOptionGraphicsItem*, QWidget*) override;

private:
    void drawObject(QPainter& painter, FormObject object, const QRectF& box);
    void drawPageBreak(QPainter& painter, const QRectF& box);

    int rank_;
    ObjectPainter& objects_;
    TObjetItem item_; // at the origin
    FormPage page_;
    QRectF painted_;
};

class TBandeGraphique : public QGraphicsItem {
public:
    // Under the band, with its title; its lower part is the grip that resizes it.
    static constexpr int StripHeight = 16 * TwipsPerPixel;
    static constexpr int GripHeight = 10 * TwipsPerPixel;

    TBandeGraphique(ObjectPainter& objects, bool marginsOnBlocks);

    void follow(const FormBand& band, const FormPage& page);
    // Only the objects of the current band can be selected.
    void setCurrent(bool current);
    const std::vector<TObjetGraphique*>& objects() const { return objects_; }

    QRectF sheet() const { return QRectF(0, 0, sheetWidth(page_.orientation), height_); }
    QRectF boundingRect() const override { return sheet().adjusted(0, 0, 0, StripHeight); }
    void paint(QPainter* painter, const QStyleOptionGraphicsItem* option, QWidget*) override;

private:
    void drawGrid(QPainter& painter, const QRectF& exposed) const;
    void drawMargins(QPainter& painter) const;
    void drawStrip(QPainter& painter) const;

    ObjectPainter& painter_;
    bool marginsOnBlocks_;
    std::vector<TObjetGraphique*> objects_;
    FormPage page_;
    BandKind kind_ = BandKind::Block;
    QString title_;
    int height_ = 0;
    bool current_ = false;
};

class TObjetSelectionnee : public QGraphicsItem {
public:
    static constexpr int HandleSize = 6 * TwipsPerPixel;

    TObjetSelectionnee();

    // In scene coordinates.
    void follow(std::vector<QRectF> objects);
    // The edges that a drag from this point moves; none inside, outside, and for several objects.
    Qt::Edges edgesAt(QPointF point) const;

    QRectF boundingRect() const override;
    QPainterPath shape() const override { return {}; }
    void paint(QPainter* painter, const QStyleOptionGraphicsItem*, QWidget*) override;

private:
    std::vector<QRectF> objects_;
    QRectF bounds_;
};

} // namespace ravo
