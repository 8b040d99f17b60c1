// The coherence check of a company with twelve closed months; on a server with RAVO_TEST_SQL=1.
#include "core/maintenance/checks/coherence_check.h"
#include "support/payroll/year_of_pay.h"

#include <benchmark/benchmark.h>

namespace ravo {
namespace {

constexpr int months = 12;

void checkCoherence(benchmark::State& state)
{
    const test::WorkFolder folder;
    test::RecordedInteraction user;
    test::MonthCompany company;
    if (!test::hireMany(company, state.range()))
        return state.SkipWithError("the company cannot be prepared");
    company.runMonths(months);

    EtapesDeCoherence etapes;
    etapes.coche(true);
    int records = 0;
    for ([[maybe_unused]] auto _ : state) {
        const BilanCoherence bilan =
            controlCoherence(etapes, [&](const QString&, int, int) { return ++records > 0; });
        if (bilan == BilanCoherence::NonFait)
            state.SkipWithError("the check was not made");
    }
    state.counters["records"] = records;
}

BENCHMARK(checkCoherence)->Arg(1'000)->Arg(10'000)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace
} // namespace ravo
