// One page of the preview, on its desk, with scroll bars.
#pragma once

#include "core/printing/output/spool_reader.h"

#include <QAbstractScrollArea>

#include <functional>

namespace ravo {

class TRealPrint;

class TPreviewZone : public QAbstractScrollArea {
public:
    TPreviewZone(TRealPrint& renderer, QWidget* parent);

    // The zone is left empty when there is no such page.
    bool ChargePage(int numero);
    // 0 for an empty zone.
    int page() const { return page_ ? number_ : 0; }
    bool hasSeveralLines() const { return page_ && page_->items.size() > 1; }
    // As large as the zone allows.
    static constexpr int WholePage = 0;
    void FixeZoom(int pourcentage);

    std::function<void()> clicked;
    // The wheel was turned further while the page was at its top (-1) or bottom (1).
    std::function<void(int direction)> wheeledPastEdge;

private:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

    double pixelsPerTwip() const;
    QSize sheetSize() const;
    void adjustScrollBars();

    TRealPrint& renderer_;
    std::optional<SpoolPage> page_;
    int number_ = 0;
    int zoom_ = 100;
};

} // namespace ravo
