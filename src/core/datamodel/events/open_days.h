// Which of an employee's events are still open. What is valid before that day was paid or recorded,
// and never changes: neither the event nor its valuation lines.
#pragma once

#include "core/runtime/stored_types.h"

namespace ravo {

struct F_GHR;
struct F_RENSSAL;

// Whether the events of a nature reach the payslip without being recorded first, as the company or
// the nature itself says; null is a nature that does not exist.
bool agitSurLeBulletin(const F_GHR* nature);

// The first open day of the events of a nature.
DayNumber premierJourOuvert(const F_GHR* nature, const F_RENSSAL& fiche);

// From which day the events that act directly on the payslip count.
enum class ModeValorisation { ApresCloture = 0, DebutPeriodePaie = 1, ApresEnregistrement = 2 };

// The pay period, unless the program was started with "/DATEVALCLOTURE" or "/DATEVALENREG".
ModeValorisation ModeDateValorisation();

// The hiring date when the employee has not yet the date that the mode looks at.
DayNumber GHR_DateValorisationParMode(const F_RENSSAL& fiche);

// Whether a day comes after his last payslip and before his hiring: no contract pays its hours.
bool precedeSonContrat(const F_RENSSAL& fiche, DayNumber jour);

// The valuation date, but never a day whose events a closed payslip took. It reads the history.
DayNumber premierJourAPayer(const F_RENSSAL& fiche);

} // namespace ravo
