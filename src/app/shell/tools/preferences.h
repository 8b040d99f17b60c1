// The dialog of the user's interface settings.
#pragma once

namespace ravo {

void PRG_X_OuvrePreferences();

// They choose the fonts of the edits, the labels and the combos.
void registerFontCommands();

} // namespace ravo
