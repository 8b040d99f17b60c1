// The lines of the exchange file about the company: its funds, its establishments, and who
// declares.
#pragma once

#include "features/exchange/rules/exchange_data.h"

namespace ravo {

void ecritCaisses(DonneesEchange& donnees);
void ecritEtablissements(DonneesEchange& donnees);
void ecritEmetteur(DonneesEchange& donnees);

} // namespace ravo
