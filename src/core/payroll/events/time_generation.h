// Turns an employee's weekly models and calendars into planning records and events, day by day: the
// hours worked, the break, and the natures that are generated automatically.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

#include <array>
#include <vector>

namespace ravo {

class DonneesDePaie;
struct ContexteEvaluation;
struct F_GHR;
struct F_RENSSAL;

// In the order of their codes.
struct NaturesDeLaGeneration {
    std::vector<const F_GHR*> automatiques;
    std::array<std::vector<const F_GHR*>, 2> sommees; // by NE_Imprimable, 1 and 2
};
NaturesDeLaGeneration GHR_ListeNaturesAutomatiques(DonneesDePaie& donnees);

struct DemandeGeneration {
    Periode periode = {};
    // Deletes what was generated and creates it anew, planning included. Otherwise nothing is
    // created: the generated events that exist are valued again.
    bool automatique = false;
    // The period starts no earlier than the day after the last recording. Otherwise it starts on
    // that day whatever was asked.
    bool depuisDernierEnregistrement = true;
    // Events too, and not only the planning.
    bool valoriserTemps = true;
};

// Whether he has generated days from the open month on.
bool hasJoursGeneres(int salarie);
bool quelquUnADesJoursGeneres();

// The days that were generated for somebody without a planning have the hours of his contract,
// which may have changed since. The caller holds the transaction.
void accordeAuContrat(ContexteEvaluation& contexte, Periode periode);

// For the context's employee. The caller holds the transaction.
void GHR_GenereEtValoriseTemps(ContexteEvaluation& contexte, const DemandeGeneration& demande);

// What keeps its hours when he is given another planning, a sentence for each: his generated days,
// until the planning is generated, and the weeks that are his own, whatever planning he follows.
// Those of a rotation that he has left would go on in silence, and so would the days from that one
// on that are paid.
QStringList gardeDeSonAncienPlanning(const F_RENSSAL& fiche, DayNumber depuis = 0);
// The last of these alone. Nothing for a day that no closed payslip has, or for the pay month.
QString gardeSesJoursPayes(const F_RENSSAL& fiche, DayNumber depuis);

} // namespace ravo
