// How long a workstation takes to open a payslip and to save an employee, at worst, while another
// calculates 10,000 payslips on the engine.
#include "core/datamodel/company/company_opening.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/payroll/entry/payslip_figures.h"
#include "support/payroll/payroll_fixture.h"

#include <QDir>
#include <QElapsedTimer>
#include <QTemporaryDir>
#include <QThread>
#include <benchmark/benchmark.h>

namespace ravo {
namespace {

constexpr int pauseMs = 300;

double secondsOf(const std::function<void()>& work)
{
    QElapsedTimer timer;
    timer.start();
    work();
    return double(timer.nsecsElapsed()) / 1e9;
}

void besideACalculation(benchmark::State& state)
{
    const QTemporaryDir folder;
    QDir::setCurrent(folder.path());
    test::PayrollCompany company;
    Transaction hiring;
    for (int employee = 1; employee <= state.range(); ++employee)
        company.hirePaid(QString::number(employee).rightJustified(6, '0'), 2500);
    if (!hiring.commit())
        return state.SkipWithError("the employees cannot be stored");

    closeCompany();
    const pid_t batch = fork();
    company.reopen();
    if (batch == 0)
        _exit(company.calculateAll().calcules == 0);

    double opening = 0, saving = 0;
    for ([[maybe_unused]] auto _ : state) {
        for (; waitpid(batch, nullptr, WNOHANG) == 0; QThread::msleep(pauseMs)) {
            opening = std::max(opening, secondsOf([&] {
                                   BulletinEnSaisie bulletin;
                                   bulletin.charge(RecordNumber(state.range()));
                                   ChiffresDuBulletin(bulletin, [] { return true; }).etat();
                               }));
            company.select("000001");
            company.fiche().FP_GHR_CumulAnnuelHS += 1;
            saving = std::max(saving, secondsOf([&] { company.save(); }));
            ++state.counters["rounds"].value;
        }
    }
    state.counters["slowest opening (s)"] = opening;
    state.counters["slowest save (s)"] = saving;
}
BENCHMARK(besideACalculation)->Arg(10'000)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace
} // namespace ravo

BENCHMARK_MAIN();
