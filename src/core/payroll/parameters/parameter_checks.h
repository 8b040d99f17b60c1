// What the parameters of the pay would do to the payslips without a word.
#pragma once

#include "core/datamodel/records/F_PAI.h"

#include <QStringList>

namespace ravo {

constexpr int mostDecimals = 5;

// Names the values that the pay would round if this parameter, one of PP_NbDecimales_..., were that
// number: those with more decimals, and those that it works out itself.
QStringList valeursArrondies(Byte F_PAI::*parametre, int decimales);

// False when a bracket of the contributions would be empty: its lines would leave the payslips.
bool tranchesEnOrdre(const F_PAI& parametres);

// "Plafond de la tranche B : 40 au lieu de 4", for each ceiling that is suspiciously far from the
// former one.
QStringList plafondsSuspects(const F_PAI& avant, const F_PAI& parametres);

} // namespace ravo
