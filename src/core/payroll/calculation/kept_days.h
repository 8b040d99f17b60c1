// Which days of a payslip's stoppages the law has the employer keep the salary for, and which part
// of it (articles D1226-1 to D1226-4 of the labour code). What it comes to is in kept_salary.h.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/payroll/events/known_stoppages.h"

#include <map>
#include <vector>

namespace ravo {

class DonneesDePaie;
struct ContexteEvaluation;
struct F_GHRSAL;
struct F_RENSSAL;

constexpr int joursDAttente = 7; // before the salary is kept
// Those of a stoppage for that reason. An accident on the way to work has those of an illness.
int attenteDe(DonneesDePaie& donnees, const ShortString<10>& motif);
// An accident is kept from its first day, though an illness may stand on the same payslip.
int attenteDe(ContexteEvaluation& contexte, const ArretConnu& arret,
              const std::vector<F_GHRSAL>& evenements);

// Leave for a birth is no incapacity (article L1226-1): an illness that follows it is a stoppage of
// its own, with its own days to wait.
std::vector<ArretConnu> separeDesNaissances(const std::vector<ArretConnu>& arrets);
// Those of the employee.
std::vector<ArretConnu> arretsAMaintenir(ContexteEvaluation& contexte);

// The days at 90 % of the salary that a stoppage which began then has, as many at two thirds
// follow.
int joursDus(const F_RENSSAL& fiche, DayNumber arret);

// The days of each stoppage that a payslip withheld by these events. Hours that were typed have
// none: they are of its period or, learnt once their month was closed, of the last stoppage before.
std::vector<std::pair<ArretConnu, Periode>> arretsRetenus(const std::vector<ArretConnu>& arrets,
                                                          std::vector<F_GHRSAL> evenements,
                                                          Periode periode);

// What the law has the employer pay of a day.
struct JourMaintenu {
    double heures = 0;
    double majorations = 0; // in euros
};

// Days in a row of one stoppage, that the same part of his salary is due for, and that have the
// same allowances: an accident's rise after some weeks, wherever a month ends.
struct JoursMaintenus {
    ArretConnu arret;
    CauseDArret cause; // of these days: an illness may go on as a maternity
    Periode jours;
    double part = 0;
    bool enPartie = false; // he works some hours of each day
    Periode tous = {};     // those of the stoppage that it is kept for, on whatever payslips
    std::map<DayNumber, JourMaintenu> parJour = {};

    int nombre() const { return daysBetween(jours.debut, jours.fin) + 1; }
};

std::vector<JoursMaintenus> joursMaintenus(ContexteEvaluation& contexte,
                                           const std::vector<ArretConnu>& arrets,
                                           const std::vector<F_GHRSAL>& evenements,
                                           Periode periode);
// Those of a whole stoppage, also of months to come.
std::vector<JoursMaintenus> joursMaintenus(ContexteEvaluation& contexte, const ArretConnu& arret);

// Maternity and paternity have benefits alone.
bool isForABirth(ContexteEvaluation& contexte, const ArretConnu& arret);

// How long the law has the employer keep the salary of a stoppage.
struct DroitAuMaintien {
    int due = 0;       // days at the first part, and as many at the second
    int since = 0;     // of them, those that were over on the first day, less the days to wait
    DayNumber fin = 0; // the last day
};

// The days that those of the last twelve months were due come off (article D1226-4).
DroitAuMaintien droitAuMaintien(ContexteEvaluation& contexte, const std::vector<ArretConnu>& arrets,
                                DayNumber premier, int wait);

// What the commissions of the year before come to in an hour of that month: nobody sells while he
// is ill. His leave has the same.
double ventesParHeure(ContexteEvaluation& contexte, DayNumber jour);

} // namespace ravo
