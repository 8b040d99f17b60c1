// The screen that checks the totals of employees against their history, and mends them on request.
#pragma once

namespace ravo {

struct F_SAL;

constexpr int commandeVerificationCumuls = 195;
constexpr int ecranVerificationCumuls = 1187;

void VERIFCUM_Lance();
void VERIFCUM_VerifieSalarie(const F_SAL& salarie);

} // namespace ravo
