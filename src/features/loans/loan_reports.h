// The prints on loans.
#pragma once

namespace ravo {

// The reports that the screen itself offers.
void PRET_E_LanceEtatPrets();
void PRET_E_LanceStatistiques();
// Postponements, repayments, stops and litigation.
void PRET_E_LanceDecisions();

void registerLoanReports();

} // namespace ravo
