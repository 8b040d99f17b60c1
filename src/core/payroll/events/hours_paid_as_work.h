// The hours of a day that somebody is paid as work though he was elsewhere: training, delegation, a
// visit to the doctor, a death in the family, or the rest of the day of an accident.
#pragma once

#include "core/payroll/events/worked_shifts.h"

#include <map>

namespace ravo {

class HeuresPrevues;

struct HeuresAilleurs {
    double heures = 0; // of those that were planned
    double tapees = 0; // that somebody typed
    double repos = 0;  // of these hours, the rest that a call-out of the night before left him
    bool accident = false;
};
using AilleursParJour = std::map<DayNumber, HeuresAilleurs>;
HeuresAilleurs ailleursLe(const AilleursParJour& heures, DayNumber jour);

// Those of these events. Without a number they are what was planned, but for the hours that he
// worked. Rest after a call-out is paid too, and is no work (articles L3131-1 and L3121-28).
// Training has its meal, and may be left out, also when it is learnt later that this is where he
// was.
enum class Formation { Comprise, Omise };
AilleursParJour heuresPayeesCommeTravail(ContexteEvaluation& contexte,
                                         std::vector<F_GHRSAL> evenements, PostesConnus connus,
                                         Formation formation = Formation::Comprise);

// The same with the day of an accident, which the employer pays whole. The stoppage begins on the
// next one (article L433-1 of the social security code), whose events tell it.
AilleursParJour heuresPayeesAilleurs(ContexteEvaluation& contexte,
                                     const std::vector<F_GHRSAL>& evenements, PostesConnus connus);

// What a day of which these hours are known has besides. Planned hours make no day longer; typed
// ones may, as far as its times go: he may work longer than planned on each of them.
double heuresEnPlusDuTravail(const HeuresPrevues& prevues, DayNumber jour,
                             const HeuresAilleurs& ailleurs, double faites);

} // namespace ravo
