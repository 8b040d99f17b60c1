// What was told of days that are paid while somebody had no open payslip: he had left, and comes
// back, or has a further payslip; or his contract was suspended. The first one that he has again
// settles it.
#pragma once

namespace ravo {

class FileOwner;
struct F_RENSSAL;

// Dates it on the first day of the payslip that `fiche` now has. False is a refused write.
[[nodiscard]] bool reporteCeQuiAttend(FileOwner& fichiers, const F_RENSSAL& fiche);

} // namespace ravo
