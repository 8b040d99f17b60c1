// The screens of work stoppages: their list, and a stoppage with its months, its reimbursements and
// its regularisations.
#pragma once

#include "core/datamodel/records/F_ArretDeTravail.h"
#include "core/datamodel/records/F_ArretRegul.h"

#include <functional>

namespace ravo {

class EnsembleMarques;

constexpr int traitementArrets = 529;

void ARRET_L_Lance();
// Modal: the user ticks stoppages; with no tick he takes the one he stands on. False when he gave
// up; the marks then stay as they were.
bool ARRET_L_MarqueArrets(EnsembleMarques& marques);
// A new one when the record is blank.
void ARRET_G_OuvreFiche(const F_ArretDeTravail& arret, bool consultation = false);
// False when nothing was typed.
bool ARRET_G_SaisitRegularisation(F_ArretRegul& ligne);

// Sends those stoppages to a declaration program. The exchange fills it.
extern std::function<void(const EnsembleMarques&)> TransmetArrets;

void registerStoppages();

} // namespace ravo
