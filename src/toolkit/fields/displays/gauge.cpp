#include "toolkit/fields/displays/gauge.h"

#include <QProgressBar>

namespace ravo {

Gauge::Gauge(TMyMDIChild& ecran, const ScreenItem& item)
    : TEditChamps(ecran, item), bar_(new QProgressBar)
{
    bar_->setTextVisible(false);
    setEditor(bar_);
}

void Gauge::AfficheDonnee()
{
    bar_->setValue(int(donnee().integer()));
}

} // namespace ravo
