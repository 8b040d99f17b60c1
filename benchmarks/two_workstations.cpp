// How long a workstation takes to open a payslip and to save an employee, at worst, while another
// calculates 10,000 payslips on the engine.
#include "core/datamodel/company/company_opening.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/payroll/entry/payslip_figures.h"
#include "support/payroll/year_of_pay.h"

#include <QThread>
#include <benchmark/benchmark.h>

namespace ravo {
namespace {

constexpr int pauseMs = 300;

void besideACalculation(benchmark::State& state)
{
    const test::WorkFolder folder;
    test::PayrollCompany company;
    if (!test::hireMany(company, state.range()))
        return state.SkipWithError("the employees cannot be stored");

    closeCompany();
    const pid_t batch = fork();
    company.reopen();
    if (batch == 0)
        _exit(company.calculateAll().calcules == 0);

    double opening = 0, saving = 0;
    for ([[maybe_unused]] auto _ : state) {
        for (; waitpid(batch, nullptr, WNOHANG) == 0; QThread::msleep(pauseMs)) {
            opening = std::max(opening, test::secondsOf([&] {
                                   BulletinEnSaisie bulletin;
                                   bulletin.load(RecordNumber(state.range()));
                                   ChiffresDuBulletin(bulletin, [] { return true; }).etat();
                               }));
            company.select("000001");
            company.fiche().FP_GHR_CumulAnnuelHS += 1;
            saving = std::max(saving, test::secondsOf([&] { company.save(); }));
            ++state.counters["rounds"].value;
        }
    }
    state.counters["slowest opening (s)"] = opening;
    state.counters["slowest save (s)"] = saving;
}
BENCHMARK(besideACalculation)->Arg(10'000)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace
} // namespace ravo
