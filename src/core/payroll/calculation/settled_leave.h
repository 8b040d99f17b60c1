// A departure that was paid has emptied his rights to leave. Whoever turns out to have stayed gives
// the pay of those days back on his next payslip, and its closing gives him his rights again.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_CONGESSOLDES.h"

#include <optional>

namespace ravo {

class Class_BulletinSalarie;
class DonneesDePaie;
struct ContexteEvaluation;
struct F_RENSSAL;

namespace Cumul {
constexpr int PartDeJourAuDepart = 150;
constexpr int MargeAuDepart = 151;
} // namespace Cumul

// As the opening of each leave year up to now has changed the rights that he has.
void suisLesAnnees(F_CONGESSOLDES& soldes, int moisCloture);

// Those of whoever stays beyond the payslip that ends on `fin`, as they are in the leave year of
// the open month. None for others, and where an older version has settled them.
std::optional<F_CONGESSOLDES> congesARendre(DonneesDePaie& donnees, const F_RENSSAL& fiche,
                                            DayNumber fin);

// How much of them the open payslip takes back, from 0 to 1: somebody may have typed another
// number, or 0 to leave him the pay. None when the payslip lacks the line.
std::optional<double> partReprise(DonneesDePaie& donnees, Class_BulletinSalarie& bulletin,
                                  const F_CONGESSOLDES& soldes);

// Before his payslip is calculated.
void reprendLesCongesSoldes(ContexteEvaluation& contexte);

} // namespace ravo
