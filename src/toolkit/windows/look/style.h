// The one style of the program: flat, light, with a blue accent.
#pragma once

namespace ravo {

// Sets the application's style, palette, font and icon theme.
void installLook();

} // namespace ravo
