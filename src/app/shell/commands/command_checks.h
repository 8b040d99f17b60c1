// Whether a main command may run: in the program's present state, for this user, and beside what
// the other users are doing.
#pragma once

#include "core/session/commands.h"
#include "core/session/processings.h"

namespace ravo {

EtatCommande etatCommande(int commande);

// Whether the user holds its rights; a refusal is reported.
bool PRGROOT_DroitCommande(int commande);

bool PRGROOT_CompatibiliteTraitement(const F_INSTANCE& nouveau, const F_INSTANCE& existant,
                                     bool modeSQL);

// Registers the command as running, after waiting for the users in its way.
Reservation reserveCommande(int commande);

// Each says why when it answers false.
bool PRGROOT_SocieteDisponible();
bool PRGROOT_EspaceDisquePour(int kilobytes);

bool PRGROOT_PeriodeOuverte();

} // namespace ravo
