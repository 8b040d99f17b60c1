// An open payslip on which nothing stands.
#pragma once

#include <vector>

namespace ravo {

class SalarieEnPaie;
struct F_CUMSAL;

// The variables of the month that hold something of their own: typed, not the default that comes
// again with each payslip.
std::vector<const F_CUMSAL*> variablesSaisies(const SalarieEnPaie& salarie);

// Whoever was closed alone has another payslip until the month closes. When it pays nothing, it is
// not printed, and its contract's hours and salary must not count for the year a second time.
bool resteVideApresUneCloture(const SalarieEnPaie& salarie);

// Whether the month may close without his next payslip having been printed: it was calculated and
// pays nothing, or his departure is closed and nothing was typed since.
bool nAttendPlusRienCeMois(const SalarieEnPaie& salarie);

} // namespace ravo
