// What an hour of training costs in pay: from an employee's payslips, or on average for the
// categories of employees that a session expects.
#pragma once

#include "core/datamodel/company/payroll_parameters.h"
#include "core/datamodel/records/F_PARCAL.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/training/cost_lines.h"

namespace ravo {

// The mean over the months of what an hour is paid, by the salary and by what each month has again,
// and of its share of the charges: a bonus and the leave of a departure are no part of it. A month
// without pay does not count. The cumuls are named by constants, and those by labels.
TauxHoraires tauxHoraires(const F_SAL& salarie, const Periode& periode);

struct EffectifPrevu {
    ShortString<10> categorie;
    QString intitule;
    int effectif = 0;
    int participants = 0;
};

// One for each category of employees of the company, with no headcount.
std::vector<EffectifPrevu> categoriesDeSalaries();

// The rates of the categories over a training period, weighted by their headcounts.
TauxHoraires tauxPondere(int periode, const std::vector<EffectifPrevu>& effectifs);

// The rates of a period, one record for each category.
std::vector<F_PARCAL> tauxDeLaPeriode(int periode);
[[nodiscard]] bool writeTauxDeLaPeriode(int periode, std::vector<F_PARCAL>& taux);
// From the payslips of those dates: the mean of the employees of each category. Nothing when
// `avance`, called after each employee, answers false.
std::optional<std::vector<F_PARCAL>> computeTauxDeLaPeriode(int periode, const Periode& dates,
                                                            const std::function<bool()>& avance);
// The deductible part never exceeds the rate.
void limitTauxDeductibles(F_PARCAL& taux);

} // namespace ravo
