// A contract of 39 hours a week has overtime in its salary. Most programs print it on a line of its
// own, and so do the months that one of them paid.
#pragma once

namespace ravo {

struct BulletinPaye;
struct ContexteEvaluation;

// What these lines had of the salary, in so many months before that of the payslip.
double heuresSupDuContratReprises(ContexteEvaluation& contexte, int mois);
// In one payslip.
double heuresSupDuContratReprises(ContexteEvaluation& contexte, const BulletinPaye& bulletin);

} // namespace ravo
