// The user's alerts, and the definitions that make them.
#pragma once

#include "core/datamodel/records/F_ALRT.h"

namespace ravo {

// Those that he has still to deal with, about everybody or about one employee.
void ALRT_L_LanceAlertes(const ShortString<10>& matricule = {});
// What makes alerts, for everybody or for one employee.
void ALRT_L_ListeDefinitions(const ShortString<10>& matricule = {});
void ALRT_L_SaisitAlerte(const ShortString<10>& matricule);

void registerAlerts();

} // namespace ravo
