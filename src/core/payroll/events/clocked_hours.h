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
struct F_RENSSAL;

// What a clock gives of a day, beside the day before or alone.
enum class VeillePointee { Aussi, Non };

// All of one nature and of the same dates. Adds to `saisis` what finishSaisie() is to see. False
// when a write failed.
[[nodiscard]] bool enregistreLesPointages(ContexteEvaluation& contexte,
                                          std::span<const F_GHRSAL> pointages,
                                          std::vector<F_GHRSAL>& saisis,
                                          VeillePointee veille = VeillePointee::Aussi);
// The hours that these take the place of. The end of the night before stays when they tell nothing
// of that night: an earlier file gave it.
std::vector<F_GHRSAL> heuresARemplacer(ContexteEvaluation& contexte,
                                       std::span<const F_GHRSAL> pointages, VeillePointee veille);

// When it ends, in minutes after the midnight of its first day. The end of a night may come with
// the date of either of its days.
int finEnMinutes(const F_GHRSAL& evenement);
// A night of work belongs to the day on which it starts, though it ends on the next one.
DayNumber dernierJourDuPoste(const F_GHRSAL& evenement);

// Hours that were clocked are all that he worked in their week. But on his days off alone they are
// extra ones, and his others went as planned.
bool semainePointee(std::span<const F_GHRSAL> travail, const HeuresPrevues& prevues,
                    DayNumber jour);

// With a break in it, a night is clocked in two parts. The second comes with the date of its
// morning, or with that of the night: then the night of each day before it does too. These are all
// that tell.
std::vector<F_GHRSAL> partiesDeNuit(ContexteEvaluation& contexte,
                                    std::span<const F_GHRSAL> travail);
// Whether these hours of a morning are such a part, of the night before, among `nuits`.
bool finitLaNuitDAvant(const F_GHRSAL& evenement, std::span<const F_GHRSAL> nuits);
// Gives those of these days to the day of their night, with times beyond its midnight.
void rattacheLesFinsDeNuit(std::span<F_GHRSAL> travail, std::span<const F_GHRSAL> nuits,
                           Periode jours);

// The clocks go back from 3:00 to 2:00 on the last Sunday of October: what a shift on both sides of
// these lasts more than its times say, where they do. In minutes from the midnight before it, and
// in hours.
double heureDeLHiver(DonneesDePaie& donnees, const F_RENSSAL& fiche, DayNumber jour, int debut,
                     int fin);

bool estDuMemeChantier(const F_GHRSAL& a, const F_GHRSAL& b);
// Of one day, and at the same time. Hours without times may be any.
bool estLeMemePoste(const F_GHRSAL& a, const F_GHRSAL& b);

} // namespace ravo
