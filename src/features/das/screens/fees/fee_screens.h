// The fees that the company pays to others than its employees, and who receives them.
#pragma once

#include <QString>

namespace ravo {

// The name of a person, or of a company; empty for an unknown code.
QString nomDuBeneficiaire(const QString& code);

void BEN_L_GereBeneficiaires();
bool BEN_L_ChoisitBeneficiaire(QString& code);
void HONO_L_GereHonoraires();
// Prints the fees, or those that the DAS declares.
void HONO_E_LanceEcran(bool declares);

void registerBeneficiaries();
void registerFees();
void declareFeePrintSamples();

} // namespace ravo
