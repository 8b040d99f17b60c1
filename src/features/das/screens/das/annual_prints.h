// The prints of the annual declarations.
#pragma once

#include <QString>

namespace ravo {

struct FichierDAS;

// The transmittal forms, which go with a file that was written: the DAS, or that of a fund.
void BORDAS_E_Imprime(const FichierDAS& fichier);
void printBordereauDeCaisse(const QString& caisse, const FichierDAS& fichier);

} // namespace ravo
