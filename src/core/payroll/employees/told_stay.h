// Which of somebody's stays the dates are about that were typed, or that a file gives. His record
// has one of them, and payslips are made from it: another never takes its place while a payslip is
// still to pay it. Every road that writes these dates asks here.
#pragma once

#include "core/runtime/stored_types.h"

namespace ravo {

struct F_RENSSAL;
struct TPresenceSociete;

enum class SejourDit {
    Sien,     // that of his record, corrected, or the next one
    Ancien,   // an earlier one, which his record takes: the one that it had is paid
    Passe,    // an earlier one, which goes to his histories: that of his record is paid in part
    SansFin,  // one that begins earlier, while he had left: its own departure tells which it is
    Remplace, // an earlier one, or that of his record, which no payslip has paid, was on wrong days
    Partage,  // one of two that were made one: a payslip has paid the later one by itself
};

// `lue` is his record as it was, `fiche` with these dates. `departDit`: its departure was told with
// them, even if it is the same.
SejourDit sejourDit(const F_RENSSAL& lue, const F_RENSSAL& fiche, bool departDit);
// The last day that they give it. A fixed-term contract that is over before the present one began
// has its end.
DayNumber finDite(const F_RENSSAL& lue, const F_RENSSAL& fiche);
// A payslip is still to pay the stay that his record has, or its end.
bool sejourAPayer(const F_RENSSAL& fiche);
// He comes back before the last payslip of his former stay is closed. It would no longer be made:
// that stay, and what its end gives right to, would be lost.
bool revientAvantSonSolde(const F_RENSSAL& avant, DayNumber embauche);
// Once he had left, a later stay was told that is over too, and older than the first month paid
// here: another program may not have known of it.
bool estDAvantLaReprise(const F_RENSSAL& lue, const F_RENSSAL& fiche);
// One that he has left has its payslip, here or in another program.
bool sejourPaye(const F_RENSSAL& fiche, const TPresenceSociete& sejour);

} // namespace ravo
