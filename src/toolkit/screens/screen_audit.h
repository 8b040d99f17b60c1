// Looks for authoring mistakes in screens, and shows them one after the other for the gallery.
#pragma once

#include <QStringList>

#include <functional>

namespace ravo {

class TMyMDIChild;

// Fields with no value, no handler or no control, in the pages shown now.
QStringList wiringDefects(TMyMDIChild& ecran);

// Missing texts and icons, clipped labels, and a size that the smallest desktop cannot take.
QStringList lookDefects(TMyMDIChild& ecran);

// How to open a screen on sample data, with its real context.
void declareScreenSample(int numero, std::function<void()> open);
bool hasScreenSample(int numero);

// Opens a screen, on its sample if it has one and empty otherwise, calls `look` on each of its
// pages (numbered from 1) and closes it. False when it did not open.
bool visitScreen(int numero, const std::function<void(TMyMDIChild&, int page)>& look);

} // namespace ravo
