// A bound value shown as plain text, with no box. With Lien="1" it looks like a link, and a click
// sends its handler the Validate event.
#pragma once

#include "toolkit/windows/field_control.h"

namespace ravo {

class TEdit2Static : public TEditChamps {
public:
    TEdit2Static(TMyMDIChild& ecran, const ScreenItem& item);

    void AfficheDonnee() override;
    void FixeEtat(Answer state) override;
    bool AccepteFocus() const override { return false; }
    bool focusOnClick() const override { return false; }

protected:
    void setEditable(bool) override {}
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    QLabel* text_;
};

} // namespace ravo
