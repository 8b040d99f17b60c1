// Whoever came with a contract that goes on here (article L1224-1) has months of an earlier
// employer among his payslips, for his papers, his leave and his indemnities. That employer has
// declared what he paid, and its ceilings, reductions and thresholds were his.
#pragma once

#include "core/runtime/stored_types.h"

namespace ravo {

class DonneesDePaie;
class HistoriqueDePaie;
struct F_RENSSAL;
struct TotauxDuJour;

// Whether that employer had him on that day.
bool estChezLEmployeurDAvant(const F_RENSSAL& fiche, DayNumber jour);

// Leaves the payslips of this company.
void gardeLaPaieDIci(HistoriqueDePaie& paie, const F_RENSSAL& fiche);

// Of a closing mode: another employer's months count in none of these totals. His leave is owed
// here.
bool compteDansLAnnee(int mode);
// In which totals of that mode a closed payslip of that day counts.
TotauxDuJour totauxDuBulletin(DonneesDePaie& donnees, const F_RENSSAL& fiche, Byte etatDePaie,
                              DayNumber jour, int mode);

} // namespace ravo
