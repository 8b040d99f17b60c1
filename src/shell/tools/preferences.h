// The dialog of the user's interface settings.
#pragma once

namespace ravo {

void PRG_X_OuvrePreferences();

} // namespace ravo
