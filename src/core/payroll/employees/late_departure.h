// A departure that is learnt once its month is closed: a further payslip pays what is left.
#pragma once

#include "core/runtime/stored_types.h"

namespace ravo {

struct F_RENSSAL;

// What "a further payslip will come" means for him: it is in progress once his month is closed.
Byte etatComplementairePour(const F_RENSSAL& fiche);
// Whether his departure is another than before: its reason decides what his last payslip owes too.
bool changeSonDepart(const F_RENSSAL& avant, const F_RENSSAL& fiche);
// Of another departure date, before the user is asked: that of the date typed before goes. True
// when his last payslip didn't know that he left.
bool attendUnComplementaire(F_RENSSAL& fiche);
// He comes back after a fixed-term contract whose end is over, and nobody typed that he left: what
// it gives right to would be lost, and the days since then look unpaid.
bool revientSansEtreParti(const F_RENSSAL& avant, DayNumber embauche);

} // namespace ravo
