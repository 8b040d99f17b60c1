// Deleting an employee with everything that is attached to him.
#pragma once

namespace ravo {

class TBaseF;
struct F_SAL;

// One transaction; `salarie` is his record, which the caller may already have deleted. His pay
// histories, his hiring declarations and an auxiliary account that he shares are kept.
[[nodiscard]] bool SupprimeSalarie(TBaseF& set, F_SAL salarie);

} // namespace ravo
