// The list of the processings that users are running.
#pragma once

namespace ravo {

// Does nothing unless processings are being registered.
void AfficheTraitementsEnCours();

} // namespace ravo
