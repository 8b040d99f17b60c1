// The tree of the program's functions: to set a user's rights, or to pick a command.
#pragma once

#include "core/session/rights.h"

namespace ravo {

constexpr int EcranDroits = 143;
constexpr int EcranNiveaux = 1499;

// Edits `rights`; false when the user leaves them as they were.
bool EcranConfidentialite(RightsTable& rights, const QString& userName);

// The main command that the user picked; 0 for none.
int chooseCommande();

// Edits one word of rights, level by level. `chosen`: those that the user has changed, or set all
// at once.
bool editNiveaux(const QString& title, std::uint16_t& rights, std::uint16_t* chosen = nullptr);

// Gives a function its rights. Those under it get the same, and those above it that had none.
void applyRights(RightsTable& table, int function, std::uint16_t rights);

} // namespace ravo
