// Valuing an event with the constant evaluator, and storing it. A refused write is a failure of the
// context.
#pragma once

#include "core/runtime/stored_types.h"

namespace ravo {

class DonneesDePaie;
struct ContexteEvaluation;
struct F_ACUMULERGHR;
struct F_GHR;
struct F_GHRSAL;

// An operand's value while constants see that event.
double valeurPour(ContexteEvaluation& contexte, const F_GHRSAL& evenement, const Operand& operande);

// Replaces the valuation lines that are not recorded yet by the event's own; answers its value.
double valueEvenement(ContexteEvaluation& contexte, const F_GHR& nature, const F_GHRSAL& evenement);

// Adds the lines that the event gives one target of its nature.
void writeValorisations(ContexteEvaluation& contexte, const F_GHR& nature,
                        const F_GHRSAL& evenement, const F_ACUMULERGHR& cible);

// Gives a stored event that value, with all its lines, and rewrites it. Its number is kept but not
// read, since it may stand for totals of the day that have moved since.
void valoriseA(ContexteEvaluation& contexte, const F_GHR& nature, F_GHRSAL evenement,
               double valeur);

// The target's own number, else the one that its cumul defines; empty stands for the event's.
Operand operandeDeLaCible(DonneesDePaie& donnees, const F_ACUMULERGHR& cible);

// A new event of the context's employee, for one day, with the nature's default number.
F_GHRSAL evenementDuJour(const ContexteEvaluation& contexte, const F_GHR& nature, DayNumber jour);

// Gives the event its stamp, its identifier and its record number.
bool createEvenement(ContexteEvaluation& contexte, F_GHRSAL& evenement);
bool reecritEvenement(ContexteEvaluation& contexte, const F_GHRSAL& evenement);
void deleteEvenement(ContexteEvaluation& contexte, const F_GHRSAL& evenement);
// Its valuation lines alone, as when it takes another nature.
bool deleteValorisations(ContexteEvaluation& contexte, const F_GHRSAL& evenement);

void roundHoraires(ContexteEvaluation& contexte, F_GHRSAL& evenement, const F_GHR& nature);

} // namespace ravo
