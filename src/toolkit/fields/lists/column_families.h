// Which columns a list or a grid has on this screen.
#pragma once

#include "toolkit/windows/screen_window.h"

namespace ravo {

// A column of a family of its own goes by the modes of the screen.
inline bool offersColumn(const TMyMDIChild& ecran, const ScreenItem& list, const ScreenItem& column)
{
    return column.champ.Famille == list.champ.Famille ||
           ecran.modes().contains(column.champ.Famille);
}

} // namespace ravo
