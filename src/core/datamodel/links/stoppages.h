// A work stoppage and what hangs on it: its reimbursements, its regularisations, and the events
// that it generates. Each deletion is one transaction, and false when it did not happen. A closed
// file has nothing to delete.
#pragma once

#include "core/datamodel/events/event_values.h"
#include "core/datamodel/records/F_ArretDeTravail.h"
#include "core/datamodel/records/F_ArretRegul.h"
#include "core/datamodel/records/F_ArretRembo.h"

namespace ravo {

// EV_TypeDeLaFicheDOrigine
namespace OrigineEvenement {
enum : int { Arret = 1, Regularisation = 2, ArretIndemnise = 3 };
} // namespace OrigineEvenement

// The highest of bits 0 to 4 of a stoppage's flags; 5 when none is set.
int DonneEtatArret(int flags);

[[nodiscard]] bool SupprimeRemboursementsArret(const File<F_ArretRembo>& remboursements, int arret);

// These two leave the events of the regularisations. A date of 0 is "all of them".
[[nodiscard]] bool SupprimeEvenementsArret(const F_ArretDeTravail& arret,
                                           const File<F_GHRSAL>& evenements,
                                           const File<F_VALEURSGHRSAL>& valeurs);
[[nodiscard]] bool SupprimeEvenementsArretApres(const F_ArretDeTravail& arret,
                                                const File<F_GHRSAL>& evenements,
                                                const File<F_VALEURSGHRSAL>& valeurs,
                                                DayNumber date);

[[nodiscard]] bool SupprimeRegularisationsArret(const F_ArretDeTravail& arret,
                                                const File<F_ArretRegul>& regularisations,
                                                const File<F_GHRSAL>& evenements,
                                                const File<F_VALEURSGHRSAL>& valeurs);

// Whether one of its events counts on or before the date; never for "no date".
bool ArretAEvenementValideAvant(const F_ArretDeTravail& arret, const File<F_GHRSAL>& evenements,
                                DayNumber date);
bool ArretAEvenementType3(const F_ArretDeTravail& arret, const File<F_GHRSAL>& evenements);

struct TotauxArret {
    double valeur = 0;
    double joursIndemnises = 0;
    DayNumber premierJour = 0; // both 0 without an event
    DayNumber dernierJour = 0;
};

// Over its events that count on or before the date.
TotauxArret TotaliseEvenementsArret(const F_ArretDeTravail& arret, const File<F_GHRSAL>& evenements,
                                    DayNumber date);

} // namespace ravo
