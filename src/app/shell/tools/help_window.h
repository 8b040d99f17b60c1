// The viewer of the user guide, for an installation that has no help file of its own.
#pragma once

#include <QString>

namespace ravo {

// The Markdown file that ships with the program.
QString guideFile();

// In a window of its own, which stays open beside the work. A second call brings it forward.
void showGuide();

} // namespace ravo
