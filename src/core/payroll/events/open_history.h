// The history of the payslip that is still open, which events write under the date DateSansFin.
#pragma once

#include "core/datamodel/records/F_HCOM.h"
#include "core/payroll/constants/formulas.h"

#include <map>

namespace ravo {

struct ContexteEvaluation;
struct F_GHR;
struct F_GHRSAL;
struct F_RUB;

// Without `creer`, a record that does not exist is left so.
void addToOpenCumul(ContexteEvaluation& contexte, int cumul, double valeur, bool creer);
void addToOpenRubrique(ContexteEvaluation& contexte, const F_RUB& rubrique, Element element,
                       double valeur, bool creer);
double historiqueOuvert(ContexteEvaluation& contexte, const F_RUB& rubrique, Element element);

// The record without which sums over the history do not see the others.
void EVT_CreeHistoriqueAffectation(ContexteEvaluation& contexte);

// Deletes all that the events of the context's employee wrote there.
void deleteHistoriqueOuvert(ContexteEvaluation& contexte);

// Adds the event's comment to those that follow the item that its nature names.
void addCommentaire(const ContexteEvaluation& contexte, const F_GHR& nature,
                    const F_GHRSAL& evenement, std::map<int, F_HCOM>& libelles);
// Enters it there for good, when the event is recorded; or removes that item's comments.
void EVT_EcritCommentaireBulletin(ContexteEvaluation& contexte, const F_GHR& nature,
                                  const F_GHRSAL& evenement, bool ecrire);

} // namespace ravo
