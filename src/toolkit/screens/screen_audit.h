// Looks for authoring mistakes in screens, and shows them one after the other for the gallery.
#pragma once

#include "core/forms/screen.h"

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
// A screen that a command of screen `from` opens: it shows on the sample of that one.
void declareScreenSample(int numero, int from, Command command);
// A screen that opens on the context of screen `from`, at some moment of a longer work.
void declareSubScreenSample(int numero, int from);
bool hasScreenSample(int numero);

// Opens a screen on its sample, calls `look` on each of its pages (numbered from 1) and closes it.
// One that has no sample is taken for a box, and shows a message. False when it did not open.
bool visitScreen(int numero, const std::function<void(TMyMDIChild&, int page)>& look);

} // namespace ravo
