// The certificates of those who leave: the pay that they need, and the days that they cover.
#pragma once

#include "features/exchange/rules/exchange_data.h"

namespace ravo {

// The stays whose end is certified, the first one first: those that he left on these days, or else
// the last that he has left.
std::vector<F_RENSSAL> sejoursAttestes(const F_RENSSAL& fiche,
                                       const std::optional<Periode>& departs);
// The twelve months before the last day worked; more, when the other program has had nothing since
// before them.
Periode periodeAttestation(SalarieEchange& salarie, DayNumber derniereDeclaration);
// The contract's last part, within his period.
Periode joursAttestes(const SalarieEchange& salarie);

} // namespace ravo
