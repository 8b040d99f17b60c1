// The natures of events: their list, which is also their chooser, their record and their print. An
// event is what an employee's time was: an absence, overtime, an allowance. Its nature says how it
// is entered and valued, and what it adds to.
#pragma once

#include "core/datamodel/records/F_CST.h"
#include "features/time/parameters/nature_fields.h"
#include "toolkit/screens/standard/record_options.h"

namespace ravo {

class DonneesDePaie;

// Changes `code` and answers true when the user confirms a row.
bool GHR_M_ChoisitElement(QString& code, const FiltreNature& filtre = {});
// Lets the user untick natures among those that pass the filter.
void GHR_M_ExclutDesNatures(QStringList& exclues, const FiltreNature& filtre);

bool GHR_M_FiltreArrets(const F_GHR& nature);
// Those that have this option (see OptionNature).
FiltreNature naturesAvec(int option);

// The totals that natures may feed for the controls of events, by number.
std::vector<F_CST> cumulsDeControle();
// The cumul that a nature shares out among analytic accounts; null for none.
const F_CST* cumulVentileDe(DonneesDePaie& donnees, const F_GHR& nature);

void GHR_M_OuvreFiche(const OptionsFiche& options);
// Modally; `code` then is the one that was written.
void GHR_M_CreeNature(QString& code);
void GHR_M_LanceEdition();

void registerNatures();

} // namespace ravo
