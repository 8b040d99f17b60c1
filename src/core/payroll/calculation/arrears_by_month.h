// Arrears of salary are pay of the months that they are for: what the law works out from some
// months counts them there (articles R1234-4 of the labour code, R436-1 of the social security
// code).
#pragma once

#include "core/runtime/dates.h"

#include <map>
#include <utility>

namespace ravo {

struct ContexteEvaluation;
struct BulletinPaye;
struct F_RUB;
struct LignePayee;
class HistoriqueDePaie;

// By the date and the type of a payslip
using ParBulletin = std::map<std::pair<DayNumber, int>, double>;
ParBulletin::key_type cleDe(const BulletinPaye& bulletin);

// As if its line of that item had so much more. Answers the line; another program may have given
// the totals of a month alone.
LignePayee* ajouteAuBrut(BulletinPaye& bulletin, const F_RUB& rubrique, double montant);

// Moves them there, in that history alone; those for months that it lacks leave it. Which months
// had less than was agreed is known from his contracts, and an amount that these don't explain
// stays where it was paid. So do arrears that were paid from `depuis` on. Answers what each payslip
// has more of them, or less.
ParBulletin rendLesRappels(ContexteEvaluation& contexte, HistoriqueDePaie& paie,
                           DayNumber depuis = DateSansFin);

} // namespace ravo
