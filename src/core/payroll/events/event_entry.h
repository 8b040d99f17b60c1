// The events that a user types one by one: what may be changed of them, and their writing. The
// writers are the work of a LotDeTemps; one that answers false has said why.
#pragma once

#include "core/datamodel/records/F_GHRSAL.h"

#include <span>

namespace ravo {

class DonneesDePaie;
struct F_ArretDeTravail;
struct ContexteEvaluation;
struct F_GHR;
struct F_RENSSAL;

// A closed payslip has paid it, or a recording has put it on the open one.
bool isFrozen(const F_GHRSAL& evenement, const F_GHR* nature, const F_RENSSAL& fiche);
// Whether it is frozen for whoever wants to cancel it: the maintainer may put right what was paid
// by mistake.
bool refuseAnnulation(const F_GHRSAL& evenement, const F_GHR* nature, const F_RENSSAL& fiche);

// For the context's employee, valid from the first day that may still count. With `suivants`, the
// natures that follow its own get an event too.
bool createEvenementSaisi(ContexteEvaluation& contexte, F_GHRSAL evenement, bool suivants);

// The absence that a stored event is a part of, as far as it is not paid: what a screen shows, and
// what the two functions below change. Any other event is itself.
F_GHRSAL evenementAMontrer(ContexteEvaluation& contexte, const F_GHRSAL& evenement);
// Whether a work stoppage, which still exists, made it: it is changed there and nowhere else.
bool vientDUnArret(DonneesDePaie& donnees, const F_GHRSAL& evenement);
std::optional<F_ArretDeTravail> arretDe(DonneesDePaie& donnees, const F_GHRSAL& evenement);
// What is stored of what was typed: with new dates the number may be another.
void prepareSaisie(ContexteEvaluation& contexte, const F_GHRSAL& lu, F_GHRSAL& saisi);

// Both refuse when the stored event is no longer `lu`, which is what the user saw, and when a
// stoppage made it. An absence that a file gave is the user's once he has changed it.
bool editEvenementSaisi(ContexteEvaluation& contexte, const F_GHRSAL& lu, F_GHRSAL saisi,
                        bool parFichier = false);
bool cancelEvenement(ContexteEvaluation& contexte, const F_GHRSAL& lu);

// Ends every entry: values the events, names what is doubtful of them, and stores again the hours
// worked on their days, which the weekly grid works out from all its lines. `saisis` are the events
// as they are and as they were.
[[nodiscard]] bool finishSaisie(ContexteEvaluation& contexte, std::span<const F_GHRSAL> saisis);
// The last of these, as after a cancellation.
[[nodiscard]] bool recomputeHeures(ContexteEvaluation& contexte, std::span<const F_GHRSAL> saisis);

} // namespace ravo
