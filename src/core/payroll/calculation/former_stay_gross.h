// Pay of a former stay, which was learnt once he had come back, in the gross pay of the leave year.
#pragma once

namespace ravo {

struct ContexteEvaluation;

// What the open payslip adds to that gross pay for days before his hire, less what their leave
// still has of it: each contract pays its own (articles L1242-16 and L3141-28), and that of the
// former one may have had the salary of its days, which was more than their tenth.
double brutDUnAncienSejour(ContexteEvaluation& contexte);

} // namespace ravo
