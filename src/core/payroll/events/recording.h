// What the batches of working time do to one employee, but for overtime (overtime.h): valuing his
// events, recording them on his payslip, taking a recording back, and purging. Each is the work of
// a LotDeTemps; one that answers false has said why.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

#include <QStringList>

#include <optional>

namespace ravo {

class DonneesDePaie;
struct ContexteEvaluation;
struct F_RENSSAL;

// Values the events that are not recorded yet, whatever their impact, up to `fin`.
void valueEvenements(ContexteEvaluation& contexte, DayNumber fin);
// The same up to his last event, as after an entry.
void valueEvenementsSaisis(ContexteEvaluation& contexte);

// From the day after the last recording, or from the start of the pay month when there was none.
DayNumber debutDeLaGenerationAutomatique(const ContexteEvaluation& contexte);

struct DemandeEnregistrement {
    DayNumber date = 0;
    // First values the events, and works out overtime, rest and automatic events again.
    bool recalcul = false;
    QStringList naturesExclues = {};
    // The date recorded is that of his last event. Unless it says, as the parameters do.
    std::optional<bool> chacunSaDate = {};
};
bool GHR_ClotureSalarie(ContexteEvaluation& contexte, const DemandeEnregistrement& demande);

// The days whose events a recording has put on the open payslip; it ends before it starts when
// there are none.
Periode enregistresPourCeBulletin(DonneesDePaie& donnees, const F_RENSSAL& fiche);

// Whether the open payslip has a recording that can be taken back.
bool hasEnregistrementADefaire(ContexteEvaluation& contexte);
// Back to the recording that his last closed payslip took.
bool GHR_DesenregistreSalarie(ContexteEvaluation& contexte);

// Also the latest that may be asked for.
DayNumber GHR_DatePurgeParDefaut();
// Events that no payslip has paid yet are kept, and named.
void GHR_PurgeSalarie(ContexteEvaluation& contexte, DayNumber date);

} // namespace ravo
