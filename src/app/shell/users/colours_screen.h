// The colours of the character screens. Windows do not use them.
#pragma once

#include <array>

namespace ravo {

constexpr int EcranCouleurs = 2;

// Each is 16 times a background (0 to 7), plus the colour of the text.
using Couleurs = std::array<int, 11>;

Couleurs& couleursDeLaSession();

// True when changes were applied.
bool DialogueCouleurs(Couleurs& couleurs);

} // namespace ravo
