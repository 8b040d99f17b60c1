// Whether somebody was away for all of the payslip's month, by all its payslips so far.
#pragma once

namespace ravo {

struct ContexteEvaluation;

// On leave, with the days of another absence if he has both.
bool estEnCongeToutLeMois(ContexteEvaluation& contexte);

// Whoever works no day of a month makes no journey. That isn't asked once his contract has ended.
bool estSansTrajet(ContexteEvaluation& contexte);

} // namespace ravo
