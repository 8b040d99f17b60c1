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

// Edits one word of rights, level by level. `partly`: the levels that only some of several
// functions have; then those among them that the user leaves so.
bool editNiveaux(const QString& title, std::uint16_t& rights, std::uint16_t* partly = nullptr);

} // namespace ravo
