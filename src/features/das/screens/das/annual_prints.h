// The prints of the annual declarations.
#pragma once

#include <QString>

namespace ravo {

struct FichierDAS;

// What goes with a file that was written.
void BORDAS_E_Imprime(const QString& declaration, const FichierDAS& fichier, bool caisse);

} // namespace ravo
