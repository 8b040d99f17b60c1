// The national collective agreement that somebody is under, for the rules that name one.
#pragma once

#include "core/runtime/stored_types.h"

#include <QString>

namespace ravo {

class DonneesDePaie;
struct ContexteEvaluation;
struct F_RENSSAL;

namespace Convention {
constexpr QStringView Hotels = u"1979"; // with cafés and restaurants
constexpr QStringView RestaurationRapide = u"1501";
constexpr QStringView RestaurationCollective = u"1266";
} // namespace Convention

// Its identifier; empty when the company gave none.
QString conventionNationale(DonneesDePaie& donnees, const F_RENSSAL& fiche);

// How much overtime a year has before it earns rest: that of his agreement, unless the company gave
// another than the law's.
double contingentAnnuel(ContexteEvaluation& contexte, const Operand& duPlan);

} // namespace ravo
