// The days of an absence, also of one that was taken off too long, or for nothing.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

namespace ravo {

struct ContexteEvaluation;
struct F_GHRSAL;

// The stoppage that the event corrects once its payslip is closed; 0 for any other event.
int arretRegularise(const F_GHRSAL& evenement);

// The calendar days that are no longer of an absence when the event gives hours of it back: those
// that it took, less those that hold the hours left. It corrects the absence that its stoppage
// made, else the last one of its nature that is long enough, else one that isn't known here and had
// the hours of the event. Negative, as its hours are; 0 when they made no whole day, as an hour's
// lateness.
double joursRendus(ContexteEvaluation& contexte, const F_GHRSAL& rendu);

// The calendar days that an absence leaves without pay, or that are so no more: they lower the
// ceiling (social security code, R242-2). A part of a day leaves none, nor do hours here and there,
// unless they are almost all that were planned. Of somebody who is ill for a part of each day, as
// when he works half his time, each day counts for that part.
double joursSansPaie(ContexteEvaluation& contexte, const F_GHRSAL& absence);

// The days that the event is paid for: its own, or those that a regularisation gives back, which
// are the last ones that earlier payslips withheld for its stoppage.
Periode joursComptes(const F_GHRSAL& evenement);

} // namespace ravo
