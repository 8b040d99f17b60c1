// The hours of months that another program paid, as the general reduction counts them.
#pragma once

#include <QString>

namespace ravo {

class DonneesDePaie;
struct ContexteEvaluation;
struct F_HAFF;

// The cumul of the plan that has that code; 0 if none.
int cumulNomme(DonneesDePaie& donnees, const QString& code);

// Of the hours paid that the general reduction counts, those to leave out. A payslip prints the
// contract's less those of the absences; the law counts the part of them that the pay is of the
// salary (article D241-7), kept pay included.
int cumulHorsReduction(DonneesDePaie& donnees);

// Less than 0 when the payslip printed fewer than count: of who was ill with his pay kept it may
// have none. Its lines tell.
double heuresHorsReduction(ContexteEvaluation& contexte, const F_HAFF& bulletin);

} // namespace ravo
