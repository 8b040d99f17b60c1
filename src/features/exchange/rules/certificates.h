// The certificates of those who leave: the pay that they need, and the days that they cover.
#pragma once

#include "features/exchange/rules/exchange_data.h"

namespace ravo {

// The twelve months before the last day worked; more, when the other program has had nothing since
// before them.
Periode periodeAttestation(SalarieEchange& salarie, DayNumber derniereDeclaration);
// The contract's last part, within his period.
Periode joursAttestes(const SalarieEchange& salarie);

} // namespace ravo
