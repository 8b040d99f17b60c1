// Absences of closed days that turn out to have had another planning: they took its hours, or its
// days of leave, and not those that their payslips knew; and leave, or a salary that was kept, has
// its nights and Sundays. So may a leave at the end of a month, which lasts until the eve of his
// return, when the next weeks are told later.
#pragma once

namespace ravo {

struct ContexteEvaluation;

[[nodiscard]] bool peutAvoirDesAbsencesReplanifiees(ContexteEvaluation& contexte);
// Has the open payslip give them back and count them again, once. What it counts follows the
// planning from then on, also if that is put right. False when a write failed.
[[nodiscard]] bool reditLesAbsencesReplanifiees(ContexteEvaluation& contexte);

} // namespace ravo
