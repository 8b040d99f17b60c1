// The controls of events and time sheets. They change nothing: they total the employee's time by
// day, by week, over a sliding window of weeks and over the whole period, and report in the run's
// journal what exceeds its threshold.
#pragma once

#include "core/datamodel/records/F_PARFOR_GHR_CCTRL.h"
#include "core/datamodel/records/F_PARFOR_GHR_TST.h"

#include <QString>

namespace ravo {

struct ContexteEvaluation;
struct DemandeEvenements;

struct ParametresControle {
    enum Portee { Jour, Semaine, Fenetre, Periode };

    std::array<F_PARFOR_GHR_CCTRL, 4> cumuls; // by Portee
    std::array<F_PARFOR_GHR_TST, 10> types;   // from type 1
};

// The sheets of the open company.
ParametresControle parametresDeControle();

// How the line of a traced total starts. It ends with its value.
inline const QString debutDeTrace = "--> TRACE : ";

// The last step of a run in one of the two control modes.
void checkEvenements(ContexteEvaluation& contexte, const DemandeEvenements& demande);

} // namespace ravo
