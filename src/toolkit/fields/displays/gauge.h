// A number from 0 to 100 shown as a bar: a numeric field with Aspect="jauge".
#pragma once

#include "toolkit/windows/field_control.h"

class QProgressBar;

namespace ravo {

class Gauge : public TEditChamps {
public:
    Gauge(TMyMDIChild& ecran, const ScreenItem& item);

    void AfficheDonnee() override;
    bool AccepteFocus() const override { return false; }
    bool focusOnClick() const override { return false; }

protected:
    void setEditable(bool) override {}

private:
    QProgressBar* bar_;
};

} // namespace ravo
