// Where events meet the payslip: they are valued for the period, then their values are added to
// the lines and cumuls that their natures feed.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/payroll/events/event_run.h"

namespace ravo {

class DonneesDePaie;
struct ContexteLot;
struct F_GHRSAL;
struct F_HCOM;
struct F_RENSSAL;

struct DemandeTemps {
    Periode periode;
    // Also brings the generated events of the period up to date.
    bool generation = false;
    SelectionEvenements selection = SelectionEvenements::Normale;
    // Runs even when no event reaches the payslip directly.
    bool force = false;
    bool sansLesValorises = false;
};

// Values the events of the owner's current employee, outside any payslip calculation. False when a
// write failed; nothing is then changed.
bool CALCUL_LotGHRSalarie(FileOwner& fichiers, const DemandeTemps& demande,
                          ContexteLot* lot = nullptr);
// The same within a run, whose report gets the failures.
bool CALCUL_LotGHRSalarieEcran(FileOwner& fichiers, ContexteLot& lot, const DemandeTemps& demande);

// The two steps of the payslip calculation. The second adds the comments of the events to those
// that were entered for the items.
void valueEvenementsDuBulletin(ContexteEvaluation& contexte);
void CALCUL_IntegreTempsValorises(ContexteEvaluation& contexte, std::map<int, F_HCOM>& libelles);

// The item that the payslip lacks for the hours or days of that cumul to count, or 0. A cumul that
// is the number of no item is a mere counter.
int rubriqueManquante(const ContexteEvaluation& contexte, int cumul);

// For whoever cancels or changes a leave. The calculation gives the record the dates of the leaves
// that it meets, but leaves it alone when it meets none, since dates may be typed there too.
void oublieDatesDuConge(F_RENSSAL& fiche, const F_GHRSAL& conge);

// Follows a calculation that is going to be stored. It closes nothing: it rebuilds the provisional
// analytic lines of the owner's current employee. False when a write failed.
[[nodiscard]] bool CALCUL_ClotureEvenementsPeriode(FileOwner& fichiers, DayNumber fin);

// Recording an event notes on its valuation lines what the open payslip takes from it: the
// calculation adds that to what was typed, whatever becomes of the nature. De-registration forgets
// it again.
void EVT_NoteEnregistrement(ContexteEvaluation& contexte, const F_GHRSAL& evenement);
void EVT_RetireDuBulletin(ContexteEvaluation& contexte, const F_GHRSAL& evenement);
bool estNoteSurLeBulletin(DonneesDePaie& donnees, const F_GHRSAL& evenement);
// How many of his events the payslip that ends on `fin` leaves out until they are recorded. Those
// that were typed too late for his last recording have been put off until the day after it.
int nbEvenementsAEnregistrer(ContexteEvaluation& contexte, DayNumber fin);

} // namespace ravo
