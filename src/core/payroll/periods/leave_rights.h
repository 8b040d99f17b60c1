// What a closing does to his rights to leave beyond the month's: a departure that is paid empties
// them, and the payslip that takes its pay back gives them to him again. Nothing is written here
// but what is kept of them: the caller writes the rest.
#pragma once

#include <optional>

namespace ravo {

class SalarieEnPaie;

// Whether his leave is settled: not for who stays, or is left some of it. None is a refused write.
std::optional<bool> settlePaidLeave(SalarieEnPaie& salarie);

// False is a refused write.
[[nodiscard]] bool rendLesDroitsSoldes(SalarieEnPaie& salarie);

} // namespace ravo
