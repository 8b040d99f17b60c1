// Arrears that somebody typed as the calculation told him, though another fact has changed them
// since.
#pragma once

#include "core/payroll/constants/calculated_payslip.h"

#include <functional>

namespace ravo {

// Once the payslip has all its remarks, which `remarque` makes: keeps what they ask for on the line
// of arrears. Where it has what they asked for before, they are made again as if it hadn't, and one
// remark names what is due instead.
void suisLesRappelsDemandes(const BulletinCalcule& bulletin,
                            const std::function<void(const BulletinCalcule&)>& remarque);

// A raise types arrears by itself, as if they had been asked for, where the line had `avant`.
[[nodiscard]] bool noteLeRappelDUneHausse(ContexteEvaluation& contexte, const Operand& avant,
                                          double rappel);

} // namespace ravo
