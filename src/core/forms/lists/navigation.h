// The standard navigation procedures of lists.
#pragma once

#include "core/forms/lists/list_descriptor.h"

namespace ravo {

// Walks the records of `fichier` that the row procedure accepts, by index `ligneCourante`.
MoveResult GACHAMPS2_NavigationFichier(DescripteurListe& liste, AppelNavigation& appel);

// The same for a row procedure that only knows the Filter request: a key sought beyond the last
// record ends the walk.
MoveResult SCROLL5_NavigationFichier(DescripteurListe& liste, AppelNavigation& appel);

// Walks rows 1 to `nbLignes` with LigneCouranteMemoire.
MoveResult SCROLL5_NavigationMemoire(DescripteurListe& liste, AppelNavigation& appel);

// The same, and the row procedure also gets Moved and Reloaded.
MoveResult SCROLL5_NavigationMemoireNotifiee(DescripteurListe& liste, AppelNavigation& appel);

// Calls the row procedure; what it throws comes out as EQNFonctionExterne.
RowAnswer SCROLL5_AppelleFonctionExterne(const DescripteurListe& liste, RowRequest request);

// Calls the list's own navigation procedure, or the standard one of its kind.
MoveResult navigate(DescripteurListe& liste, AppelNavigation& appel);

// Runs `move` between the row procedure's BeforeMove and Load, as every navigation procedure must.
using ListMove = MoveResult (*)(DescripteurListe&, AppelNavigation&);
MoveResult runMove(DescripteurListe& liste, AppelNavigation& appel, ListMove move);

} // namespace ravo
