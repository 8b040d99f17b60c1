#pragma once

#include "core/datamodel/records/F_RIB.h"

namespace ravo {

// Lets the user change the account that pays, for one run: its record stays as it is.
void editCompteEmetteur(F_RIB& compte);

void declarePayingAccountSample();

} // namespace ravo
