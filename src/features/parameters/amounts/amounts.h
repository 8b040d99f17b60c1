// The amounts to define: what declarations and exchanges read from the payroll.
#pragma once

#include <QString>

namespace ravo {

void MONTANT_L_GereMontants();
// Creates one, modally; `code` is proposed, and becomes the one that was written, if any was.
void MONTANT_G_GereMontant(QString& code);

void registerAmounts();

} // namespace ravo
