// What the law keeps of a salary, compared with the daily allowances of its days: the employer owes
// no more than what they leave of it, and they take nothing else from him.
#pragma once

#include "core/payroll/calculation/kept_days.h"

#include <map>
#include <optional>
#include <vector>

namespace ravo {

class PrixDesHeures;
struct ContexteEvaluation;

// Gross. None of days on which he works some hours: they depend on what he earns.
std::optional<double> indemnitesDe(ContexteEvaluation& contexte, const JoursMaintenus& jours);
std::optional<double> indemnitesDe(ContexteEvaluation& contexte,
                                   const std::vector<JoursMaintenus>& maintenus);

// Monthly bonuses follow the salary, what is kept of it too: the allowances, which count them, are
// compared with both. Their lines come after that of the kept salary, so what they pay isn't known.
double primesParEuro(ContexteEvaluation& contexte);

// Takes away the days whose allowances pay more than the law asks for.
void removePaidByAllowances(ContexteEvaluation& contexte, std::vector<JoursMaintenus>& maintenus,
                            const PrixDesHeures& prix);

// What the days that other payslips have of these stoppages are due beyond their allowances: the
// law compares those of a whole stoppage, and the end of a month may leave a weekend of it alone.
double resteDesAutresBulletins(ContexteEvaluation& contexte,
                               const std::vector<JoursMaintenus>& maintenus, double primes);

// Two weeks at 90 % are always more than their allowances, unless one of them has no hours.
bool mayBeNotDue(ContexteEvaluation& contexte, const JoursMaintenus& jours);

// What each day has beyond its salary for every month to reach the allowances of its own. What is
// due is due for a pay period (article D1226-4), and never below nothing: days of rest alone, or a
// month of few shifts, take nothing from what he earned on the days that he worked. With others,
// the days that another payslip has of a month count there, and what it gave for them comes off.
std::map<DayNumber, double> manqueAuxIndemnites(ContexteEvaluation& contexte,
                                                const std::vector<JoursMaintenus>& maintenus,
                                                const PrixDesHeures& prix, bool withOthers = true);

} // namespace ravo
