// The hours of a day as a time clock gives them: those of each site where he worked. They take the
// place of those that the day had. Once a payslip has taken the day, the difference is entered
// beside them, as in the weekly grid: the overtime of its week may still be to come.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_GHRSAL.h"

#include <span>
#include <vector>

namespace ravo {

class DonneesDePaie;
class HeuresPrevues;
struct ContexteEvaluation;
struct F_GHR;
struct F_RENSSAL;

// All of one nature and of the same dates. Adds to `saisis` what finishSaisie() is to see. False
// when a write failed.
[[nodiscard]] bool enregistreLesPointages(ContexteEvaluation& contexte,
                                          std::span<const F_GHRSAL> pointages,
                                          std::vector<F_GHRSAL>& saisis);

// The second part of a night that has a break in it: its times are those of the morning after its
// day (clocked_nights.h).
bool estFinDeNuit(const F_GHRSAL& evenement);
// Gives it times that somebody typed: those of another moment than a morning end no night.
void prendLesHoraires(F_GHRSAL& evenement, const F_GHRSAL& saisi);
// When it starts and ends, in minutes after the midnight of its first day. The end of a night may
// come with the date of either of its days.
int debutEnMinutes(const F_GHRSAL& evenement);
int finEnMinutes(const F_GHRSAL& evenement);
// Hours that were typed for a paid day, without times, correct those that were clocked by then:
// each part of the day has its share. What gives back hours that were taken gives them where they
// were. None of an event that corrects nothing.
struct PartCorrigee {
    F_GHRSAL partie;
    double heures = 0; // below 0 when there are less
};
std::vector<PartCorrigee> partsCorrigees(std::span<const F_GHRSAL> travail,
                                         const F_GHRSAL& correction);
// Makes one event of the parts of an open day that were clocked on one site, for whoever types its
// hours.
void reunitLesParties(ContexteEvaluation& contexte, const F_GHR& nature, DayNumber jour);
// A night of work belongs to the day on which it starts, though it ends on the next one.
DayNumber dernierJourDuPoste(const F_GHRSAL& evenement);

// Hours that were clocked are all that he worked in their week. But on his days off alone they are
// extra ones, and his others went as planned.
bool semainePointee(std::span<const F_GHRSAL> travail, const HeuresPrevues& prevues,
                    DayNumber jour);

// The clocks go back from 3:00 to 2:00 on the last Sunday of October: what a shift on both sides of
// these lasts more than its times say, where they do. In minutes from the midnight before it, and
// in hours.
double heureDeLHiver(DonneesDePaie& donnees, const F_RENSSAL& fiche, DayNumber jour, int debut,
                     int fin);
// The same for a part of a day that was clocked in several: a break lasts what its times say, where
// it can, so one that ends at 2:00 leaves the second of these hours to the work after it.
double heureDeLHiver(DonneesDePaie& donnees, const F_RENSSAL& fiche, const F_GHRSAL& partie,
                     std::span<const F_GHRSAL> pointages);
// They go from 2:00 to 3:00 on that of March: what a shift lasts less than its times say.
double heureDeLEte(DonneesDePaie& donnees, const F_RENSSAL& fiche, DayNumber jour, int debut,
                   int fin);

bool estDuMemeChantier(const F_GHRSAL& a, const F_GHRSAL& b);
// Of one day, and at the same time. Hours without times may be any.
bool estLeMemePoste(const F_GHRSAL& a, const F_GHRSAL& b);

} // namespace ravo
