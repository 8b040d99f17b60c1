// The bank accounts of an establishment, by their number.
#pragma once

#include "core/datamodel/records/F_RIB.h"
#include "core/forms/handlers.h"

#include <optional>

namespace ravo {

class FileOwner;

// Moves none of the caller's files.
std::optional<F_RIB> readBanque(const QString& etablissement, int numero);
// In groups of four.
QString ibanDe(FileOwner& owner, const F_RIB& banque);
// As it was typed. An account that was given by its French number has none.
QString ibanSaisi(TRib rib, TRibCFONB cfonb);

// Validates the way a fund is paid from one of them, as its declarations write it.
Answer controlTypePaiement(FieldCall& call);
// "Prélèvement" for 031; empty for none.
QString titreTypePaiement(const QString& type);
// The group of these titles in the screens of a fund and of its declarations.
constexpr int groupeModes = 233;

// Both are modal.
void BANQUE_L_GereBanques(const QString& etablissement);
std::optional<F_RIB> BANQUE_L_ChoisitBanque(const QString& etablissement, int numero = 0);

void registerBanks();

} // namespace ravo
