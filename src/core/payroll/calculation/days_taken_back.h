// What closed payslips paid for days that are beside his contract. A departure is often learnt once
// its month is closed: his further payslip then takes all that back by itself. So does the next one
// of somebody who came later than his contract said.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"

#include <utility>
#include <vector>

namespace ravo {

enum class SensDesJours;
struct BulletinPaye;
struct ContexteEvaluation;
struct F_RUB;

// A further payslip, of somebody who had left before: what is below 0 on it takes back what others
// paid.
bool suitSonDepart(const ContexteEvaluation& contexte);
// His leave is on no payslip: a fund counts it.
bool comptesParLaCaisse(const ContexteEvaluation& contexte);
// Whether his payslips of those months paid the hours that he had worked, which somebody typed: no
// salary of the days that he wasn't there.
bool nAPayeQueSesHeures(ContexteEvaluation& contexte, const std::vector<Periode>& jours);
// Those that were paid: an absence of whole days had already withheld theirs.
std::vector<Periode> sansSesAbsences(ContexteEvaluation& contexte,
                                     const std::vector<Periode>& jours);

// The same without those that are all days off for him: between his last day and an absence there
// may be a weekend, which paid nothing.
std::vector<Periode> sansSesJoursLibres(ContexteEvaluation& contexte,
                                        const std::vector<Periode>& jours);

struct PayeEnTrop {
    // He was paid those that he worked, and has none too many but for public holidays.
    bool sesHeures = false;
    double salaire = 0;
    double heures = 0;
    double conges = 0; // days earned
    // Of the lines of premiums and meals.
    std::vector<std::pair<const F_RUB*, double>> nombres = {};
};
PayeEnTrop payeEnTrop(ContexteEvaluation& contexte, const std::vector<Periode>& jours);

// Closed payslips have paid days before his hiring, which was corrected since. Not so when they had
// less for them already.
bool aCommencePlusTard(ContexteEvaluation& contexte);

// The months, in parts, that closed payslips have paid after his departure, at their own minimum
// wage: a part of the present one.
double moisPayesApresSonDepart(ContexteEvaluation& contexte);

// Whether his payslip has such days to take back, which nobody typed there. It forgets what an
// earlier calculation took back: his departure may have been corrected since.
bool aDesJoursAReprendre(ContexteEvaluation& contexte);
// Once his payslip is calculated without them: gives its lines and variables what takes them back,
// where nothing is typed.
void reprendLesJoursEnTrop(ContexteEvaluation& contexte);
// And then with them: the income tax that they had paid, at a rate of his own.
void rendSonImpot(ContexteEvaluation& contexte);

// What closed payslips paid for these days: its lines and variables take it back, or give it again.
void regleLesJours(ContexteEvaluation& contexte, const std::vector<Periode>& jours,
                   SensDesJours sens);
// The line of his salary; none on a payslip without it.
const F_RUB* rubriqueDuSalaire(ContexteEvaluation& contexte);
// Whether that payslip has paid all of its days, and not what somebody typed for them.
bool payeSesJours(ContexteEvaluation& contexte, const BulletinPaye& paye, const F_RUB& salaire);

} // namespace ravo
