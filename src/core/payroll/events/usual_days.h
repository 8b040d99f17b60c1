// On which days somebody would have worked whom a time clock knows, and no planning. Whoever was
// clocked on most of the same weekdays in the weeks around would have come; an extra who comes now
// and then wouldn't. So a public holiday is paid to him as to whoever has a planning.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/payroll/events/worked_shifts.h"

#include <vector>

namespace ravo {

class HeuresPrevues;
class JoursALHeure;
struct ContexteEvaluation;

// Whether what is known of his days lasts: while a payslip is calculated, whichever month's leave
// it is pricing.
bool gardeSesJours(const ContexteEvaluation& contexte);

// Of a public holiday that he has off, the hours that he is paid all the same: those of his
// planning, or the usual ones of that weekday. None while he is away without his pay.
double heuresDuFerieDu(ContexteEvaluation& contexte, const HeuresPrevues& prevues,
                       const JoursALHeure& alHeure, DayNumber jour, PostesConnus connus);

// Those of these days that he is paid as a usual one, though he came at other hours that week than
// on any such weekday: on a rota, it may have been his day off.
struct FerieIncertain {
    DayNumber jour = 0;
    double heures = 0;
};
std::vector<FerieIncertain> feriesIncertains(ContexteEvaluation& contexte, Periode jours);

// Whether a time clock knows these days, and something that is known took him away from work on one
// of them. Whoever types a total may have known it.
bool manqueAuPointage(ContexteEvaluation& contexte, const HeuresPrevues& prevues, Periode jours,
                      PostesConnus connus);

} // namespace ravo
