// The one style of the program: flat, light, with a blue accent.
#pragma once

namespace ravo {

// Sets the application's style, palette, font and icon theme.
void installLook();

// "/OLDLOOK": the desktop's own selection colours, plain rows, groups with no border.
bool ancienAspect();

} // namespace ravo
