// Creating an employee's events (an absence, overtime, an allowance): their creation stamp, the
// rounding of their times, and the events that follow from them. A planning file (F_EVTPOS) can be
// passed as `planning.as<F_GHRSAL>()`.
#pragma once

#include "core/database/record_file.h"
#include "core/datamodel/records/F_GHR.h"
#include "core/datamodel/records/F_GHRSAL.h"

#include <functional>

namespace ravo {

// Gives the value of a literal or of a constant, for the employee and the event at hand.
using EvaluateurOperande = std::function<double(const Operand&)>;

// The last stamp that one run gave.
struct Horodatage {
    DayNumber jour = 0;
    int centiemes = 0;
};

// Stamps the event with the user and the time, or the next free hundredth of a second.
void HorodateEvenement(F_GHRSAL& evenement, Horodatage& dernier);

// Creates the event of the buffer, stamped unless it already is.
[[nodiscard]] bool GHR_CreeEvenement(const File<F_GHRSAL>& evenements, Horodatage& dernier);

// With `enchaine`, creates a copy of the buffer's event for each nature that follows its own. All
// of them are created or none; both files stay on their records.
[[nodiscard]] bool GHR_CreeEvenementsSuivants(const EvaluateurOperande& evalue,
                                              const File<F_GHR>& natures,
                                              const File<F_GHRSAL>& evenements, bool enchaine,
                                              Horodatage& dernier);

// Puts that nature in the buffer, reading only when another is there. False when there is none.
bool readNature(const File<F_GHR>& natures, ShortString<4> code);

// A nature whose options make it a real or a planned absence gets the type of absences; any other
// has no type.
void NormaliseTypeNombreNature(F_GHR& nature);

namespace RegleArrondiHeure {
enum : int { Aucune, Inferieur, Superieur, PlusProche, Imposee };
} // namespace RegleArrondiHeure

// Times are minutes from midnight. A step of 0 leaves the time as it is.
int ArrondiHeure(int heure, int regle, int pas);
void GHR_ArrondiHorairesEvenement(const EvaluateurOperande& evalue, F_GHRSAL& evenement,
                                  const F_GHR& nature);

// An end before the start is on the next day.
double DureeEnHeures(int debut, int fin);

} // namespace ravo
