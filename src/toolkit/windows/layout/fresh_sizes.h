#pragma once

#include <QLayout>
#include <QWidget>

namespace ravo {

// Qt brings sizes up to date in the event loop, which is too late for a window that is measured
// now.
inline void forgetSizesIn(const QWidget& window)
{
    for (QWidget* each : window.findChildren<QWidget*>())
        each->updateGeometry();
    for (QLayout* each : window.findChildren<QLayout*>())
        each->invalidate();
}

} // namespace ravo
