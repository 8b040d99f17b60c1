// A sentence that says why an input was refused: many workstations make no sound.
#pragma once

#include <QString>

class QWidget;

namespace ravo {

// Shows it beside the widget for a few seconds, in place of the former one. It takes neither the
// keyboard nor the clicks, and stays even if the widget's screen closes.
void showHint(const QWidget& about, const QString& text);

// What is shown now; empty when nothing is.
QString shownHint();

} // namespace ravo
