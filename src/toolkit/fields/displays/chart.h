// The place of a chart (`TypeChamp="graphique"`): a drawing over the extents of the field, always
// 1000 units high. The field holds no data; the screen draws in scene().
#pragma once

#include "toolkit/windows/field_control.h"

class QGraphicsScene;
class QGraphicsView;

namespace ravo {

class TGraph2 : public TEditChamps {
public:
    static constexpr double hauteur = 1000;

    TGraph2(TMyMDIChild& ecran, const ScreenItem& item);

    QGraphicsScene& scene() const { return *scene_; }

    bool AccepteFocus() const override { return false; }
    bool focusOnClick() const override { return false; }

protected:
    void setEditable(bool) override {}
    void resizeEvent(QResizeEvent* event) override;

private:
    QGraphicsScene* scene_;
    QGraphicsView* view_;
};

} // namespace ravo
