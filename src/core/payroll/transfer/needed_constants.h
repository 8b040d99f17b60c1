// What is copied pays nothing right without the constants that it uses.
#pragma once

#include "core/payroll/transfer/transfer.h"

namespace ravo {

// The same request of the open company, with the constants that its items and constants use and
// that the target lacks. Those that the target has stay its own.
DemandeTransfert avecConstantesUtiles(DemandeTransfert demande, const TDescripteurBase* cible);

} // namespace ravo
