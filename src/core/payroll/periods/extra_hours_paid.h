// Extra hours that a closed payslip paid, and that his contract turns out to have.
#pragma once

#include "core/payroll/entry/given_values.h"

#include <map>
#include <set>

namespace ravo {

// An hour is paid once: of the extra hours that were typed for the month, his salary now has as
// many as his contract got. Those that his days make (`calculees`) are counted again.
std::map<PlaceDeValeur, double> sansLesHeuresDuContrat(ContexteEvaluation& contexte,
                                                       std::map<PlaceDeValeur, double> saisies,
                                                       const std::set<PlaceDeValeur>& calculees,
                                                       double enPlus);

} // namespace ravo
