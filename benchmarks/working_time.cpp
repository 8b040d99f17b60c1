// The hours of a month, typed day by day: the overtime that they make, the payslips, and a week of
// the grid. Overtime is to run at 1,000 employees a second, whatever their number.
#include "core/payroll/events/overtime.h"
#include "core/payroll/events/time_batch.h"
#include "core/payroll/events/time_generation.h"
#include "core/payroll/events/week_grid.h"
#include "support/payroll/year_of_pay.h"

#include <benchmark/benchmark.h>

namespace ravo {
namespace {

constexpr int weeks = 4;

// Plans the month of each employee, then types nine hours a day in his grid.
bool work(test::PayrollCompany& company, int64_t employees)
{
    const DayNumber monday = JourDepuisDate(5, 1, 2026);
    const Periode january{JourDepuisDate(1, 1, 2026), JourDepuisDate(31, 1, 2026)};
    const auto type = [&](ContexteEvaluation& contexte) {
        constexpr int hours = 1, workingDays = 5;
        GHR_GenereEtValoriseTemps(contexte, {.periode = january, .automatique = true});
        GrilleHebdomadaire grille(GrilleHebdomadaire::Reelle);
        for (int week = 0; week < weeks; ++week) {
            grille.load(contexte, addDays(monday, 7 * week));
            for (int day = 0; day < workingDays; ++day)
                grille.enter(contexte, hours, day, 9);
            if (!grille.save(contexte))
                return false;
        }
        return true;
    };
    if (!test::hireMany(company, employees))
        return false;
    LotDeTemps lot(company.owner(), &company.lot);
    for ([[maybe_unused]] const F_SAL& each : records(company.files().add<F_SAL>(), 1))
        lot.process(type);
    lot.commit();
    return lot.nbFaits() == employees;
}

void month(benchmark::State& state)
{
    const test::WorkFolder folder;
    test::RecordedInteraction user;
    test::PayrollCompany company;
    if (!work(company, state.range()))
        return state.SkipWithError("the events cannot be stored");
    const double employees = double(state.range());
    const auto overtime = [](ContexteEvaluation& contexte) {
        const ParametresHeuresSup groupe = parametresHeuresSup(*contexte.donnees, *contexte.fiche);
        GHR_TraiteHSSalarie(contexte, groupe, periodeDesHeuresSup(*contexte.fiche, groupe, 0));
        return true;
    };

    for ([[maybe_unused]] auto _ : state) {
        state.counters["overtime (employees/s)"] =
            employees / test::secondsOf([&] {
                LotDeTemps lot(company.owner(), &company.lot);
                for ([[maybe_unused]] const F_SAL& each : records(company.files().add<F_SAL>(), 1))
                    lot.process(overtime);
                lot.commit();
                if (lot.nbFaits() != state.range())
                    state.SkipWithError("an employee is not done");
            });
        state.counters["payslips/s"] = employees / test::secondsOf([&] { company.calculateAll(); });
        company.select("000001");
        if (company.cumul(Cumul::Brut) <= 1901)
            state.SkipWithError("the overtime is not paid");
        state.counters["a week (ms)"] = 1000 * test::secondsOf([&] {
                                            ContexteEvaluation contexte(company.owner());
                                            GrilleHebdomadaire(GrilleHebdomadaire::Reelle)
                                                .load(contexte, JourDepuisDate(7, 1, 2026));
                                        });
    }
}
BENCHMARK(month)->Arg(1'000)->Arg(10'000)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace
} // namespace ravo
