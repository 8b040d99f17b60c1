// The lines of the exchange file about the company: its funds, its establishments, and who
// declares.
#pragma once

#include "features/exchange/rules/exchange_data.h"

namespace ravo {

void writeCaisses(DonneesEchange& donnees);
void writeEtablissements(DonneesEchange& donnees);
void writeEmetteur(DonneesEchange& donnees);

} // namespace ravo
