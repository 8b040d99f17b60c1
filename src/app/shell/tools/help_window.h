// The viewer of the user guide, for an installation that has no help file of its own.
#pragma once

#include <QString>

namespace ravo {

// The Markdown file that ships with the program.
QString guideFile();

// The chapter of the screen in front, in a window of its own, which stays open beside the work.
void showGuide();

// F1 in a modal screen too.
void listenForHelpKey();

} // namespace ravo
