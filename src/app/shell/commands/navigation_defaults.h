// What the navigation bar offers: the groups of records "GR" and "LV", and the functions that the
// function list marks with ";A".
#pragma once

#include "toolkit/screens/bars/navigation_groups.h"

namespace ravo {

enum class ListeGroupes { Barre = 1, Choix = 2 };

// Only registered commands are offered.
NavigationGroups PRGROOT_RemplitBarreNavigation(ListeGroupes liste = ListeGroupes::Barre);

} // namespace ravo
