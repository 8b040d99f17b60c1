// Which payslip takes an event: the open one, an earlier or a later one, or none. The calculation,
// its remarks, the analytic lines and the printed payslip ask here.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

#include <optional>
#include <vector>

namespace ravo {

class DonneesDePaie;
struct ContexteEvaluation;
struct F_GHR;
struct F_GHRSAL;
struct F_RENSSAL;

enum class Prise {
    Ici,            // the open payslip, for the days that it has of it
    Enregistree,    // the open payslip, as a recording noted it there
    AEnregistrer,   // the one that is open when it is recorded
    PlusTard,       // a later one: it is not over yet, or counts from a later day
    DejaPayee,      // an earlier one
    Oubliee,        // none: it is over too late for the payslip on which it would count
    ApresLeDepart,  // none: an absence of somebody who has left,
    AvantLEmbauche, // or who was not there yet
    Annulee,
};

// As the payslip that ends on `fin` sees them.
class EvenementsPris {
public:
    EvenementsPris(DonneesDePaie& donnees, const F_RENSSAL& fiche, DayNumber fin);

    Prise prise(const F_GHRSAL& evenement) const;
    // Whether the open payslip has it, directly or recorded.
    bool estIci(const F_GHRSAL& evenement) const;

    // When those are valid that it takes directly, and those that were recorded for it. The latter
    // period ends before it starts when there was no recording. Closed payslips tell, and most
    // people have no event: nothing is read until somebody asks.
    const Periode& directs() const;
    const Periode& enregistres() const;

private:
    bool needsRecording(const F_GHR* nature, const F_GHRSAL& evenement) const;
    bool hasDaysHere(const F_GHRSAL& evenement) const;

    DonneesDePaie& donnees_;
    const F_RENSSAL& fiche_;
    const DayNumber fin_;
    mutable std::optional<Periode> directs_, enregistres_;
};

// From when an event that ends on `jour` counts. An absence of days that another program paid was
// settled there, and counts on no payslip.
DayNumber validiteDuJour(const F_GHR* nature, const F_RENSSAL& fiche, DayNumber jour);
// A copy of a stored event that is yet to be created and valued, and counts from its own last day.
F_GHRSAL copieAValoriser(ContexteEvaluation& contexte, F_GHRSAL evenement);

// The absences of that kind that the open payslip takes, or gives back, and that begin before that
// day, each with the days for which it counts.
std::vector<F_GHRSAL> absencesPassees(ContexteEvaluation& contexte, DayNumber avant,
                                      bool (*estDuGenre)(DonneesDePaie&, const F_GHR&));

} // namespace ravo
