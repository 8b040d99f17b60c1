// The viewer of the user guide, for an installation that has no help file of its own.
#pragma once

#include <QString>

namespace ravo {

// The Markdown file that ships with the program.
QString guideFile();

// In a window of its own, which stays open beside the work: the chapter of the screen in front, or
// that one, as "guide/reprise.md".
void showGuide();
void showGuide(const QString& chapter);

// F1 in a modal screen too.
void listenForHelpKey();

} // namespace ravo
