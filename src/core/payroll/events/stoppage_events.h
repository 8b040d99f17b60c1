// The events by which a work stoppage reaches the payslips: one for each month.
#pragma once

#include "core/database/record_file.h"
#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_ArretDeTravail.h"
#include "core/datamodel/records/F_GHRSAL.h"

#include <map>
#include <optional>
#include <vector>

namespace ravo {

struct ContexteEvaluation;
struct F_GHR;

const F_GHR* natureDe(ContexteEvaluation& contexte, const F_ArretDeTravail& arret);

// ARR_TypeDeFiche
enum TypeDeFicheArret { ArretInitial = 0, Prolongation = 1 };

// From the nature: the waiting days, then the days that are compensated.
void proposeJours(F_ArretDeTravail& arret, const F_GHR* nature);
// Of the days after the waiting ones, those of the kind that the nature counts.
double joursIndemnises(const F_ArretDeTravail& arret, const F_GHR* nature);

struct EvenementArret {
    Periode jours;
    bool fin = false; // the last one carries the compensated days
    // Typed for this month, in place of the nature's default number.
    std::optional<double> nombre = {};
    // What a correction takes back, when it is not 0, with so many compensated days.
    double nombreRepris = 0;
    double joursRepris = 0;
};

// Creates one event of the stoppage. `validite` becomes the day from which it counts, if earlier.
[[nodiscard]] bool CreeEvenementArretTravail(ContexteEvaluation& contexte,
                                             const F_ArretDeTravail& arret,
                                             const EvenementArret& demande, DayNumber& validite);

// That of these days, without a number of its own.
F_GHRSAL evenementDe(const F_ArretDeTravail& arret, const F_GHR& nature, Periode jours);

// The days of each month between two dates.
std::vector<Periode> moisDeLArret(DayNumber debut, DayNumber fin);

// The numbers that were typed, by the first day of their event.
using NombresArret = std::map<DayNumber, double>;

// Creates the events of the stoppage from that day on, and values them.
[[nodiscard]] bool createEvenementsArret(ContexteEvaluation& contexte,
                                         const F_ArretDeTravail& arret,
                                         const NombresArret& nombres = {}, DayNumber depuis = 0);

// The events that it made, in the order of their days.
std::vector<F_GHRSAL> evenementsDeLArret(const F_ArretDeTravail& arret,
                                         const File<F_GHRSAL>& evenements);

} // namespace ravo
