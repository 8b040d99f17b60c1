// The coherence check of a company with twelve closed months; on a server with RAVO_TEST_SQL=1.
#include "core/maintenance/checks/coherence_check.h"
#include "support/payroll/month_fixture.h"

#include <QCoreApplication>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

namespace ravo {
namespace {

constexpr int months = 12;

void checkCoherence(benchmark::State& state)
{
    const QTemporaryDir folder;
    QDir::setCurrent(folder.path());
    test::RecordedInteraction user;
    test::MonthCompany company;
    Transaction hiring;
    for (int employee = 1; employee <= state.range(); ++employee)
        company.hirePaid(QString::number(employee).rightJustified(6, '0'), 1900 + employee % 3000);
    if (!hiring.commit())
        return state.SkipWithError("the company cannot be prepared");
    company.runMonths(months);

    EtapesDeCoherence etapes;
    etapes.coche(true);
    int records = 0;
    for ([[maybe_unused]] auto _ : state) {
        const BilanCoherence bilan =
            controleCoherence(etapes, [&](const QString&, int, int) { return ++records > 0; });
        if (bilan == BilanCoherence::NonFait)
            state.SkipWithError("the check was not made");
    }
    state.counters["records"] = records;
}

BENCHMARK(checkCoherence)->Arg(1'000)->Arg(10'000)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace
} // namespace ravo

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
