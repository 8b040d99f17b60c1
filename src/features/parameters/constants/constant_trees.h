// Three views of how a constant is made. A branch ends at a constant that is already above it.
#pragma once

#include <QString>

namespace ravo {

struct F_CST;

// The constants that it depends on, and those that use it.
void CSTDEP_G_AfficheDependances(const QString& code);

// Its operands with their keywords; the user may open any constant from there.
bool hasComposition(const F_CST& constante);
void CST_X_AfficheComposition(const QString& code);

// Its bare operands, down to the numbers.
bool hasOperands(const F_CST& constante);
void CSTARB_AfficheArbre(const QString& code);

void declareConstantTreeSamples();

} // namespace ravo
