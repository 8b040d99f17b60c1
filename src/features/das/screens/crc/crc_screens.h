// The screens of the declarations to the supplementary pension funds.
#pragma once

namespace ravo {

void LCRC_G_OuvrePanneau();
void CRC_L_Liste();
void CRC_L2_Liste();
void CRC_E_Imprime(bool etablissements);
void declareCrcLineSamples();
void declareCrcPrintSamples();
void registerCrc();

} // namespace ravo
