// The closing of one employee, who has been read and whom the caller writes back, all in one
// transaction. False is a refused write.
#pragma once

#include "core/payroll/periods/closing_history.h"

namespace ravo {

// The open payslip goes into the history and into the totals that `date` falls in, and the next one
// starts on the day after.
[[nodiscard]] bool BCLO_G_ClotureBulletin(SalarieEnPaie& salarie, HistoriqueDeCloture& historique,
                                          DayNumber date);

// The open payslip is cleared, and leaves no trace.
[[nodiscard]] bool abandonBulletin(SalarieEnPaie& salarie, HistoriqueDeCloture& historique);

// The month's totals join those of the quarter and of the year, and stay: the opening clears them.
[[nodiscard]] bool BCLO_G_ClotureMois(SalarieEnPaie& salarie, DayNumber date);

} // namespace ravo
