// How messages and screens name the declarations.
#pragma once

#include "core/datamodel/records/F_DUCS1.h"

#include <QStringList>

#include <vector>

namespace ravo {

// "Janvier 2026", "2e trimestre 2026", "Année 2026".
QString libellePeriodeDUCS(int annee, int trimestre, int mois);
QString libellePeriodeDUCS(const F_DUCS1& entete);
// "URSSAF, janvier 2026".
QString nomDeLaDeclaration(const F_DUCS1& entete);
// "Janvier 2026 : URSSAF, Mutuelle", the oldest first.
QStringList parPeriode(const std::vector<F_DUCS1>& declarations);

} // namespace ravo
