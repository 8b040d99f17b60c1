// The quarter's declarations to the funds, once its three months are closed.
#include "core/database/company/bases.h"
#include "core/datamodel/helpers/quarters.h"
#include "features/ducs/rules/ducs_computation.h"
#include "support/payroll/year_of_pay.h"

#include <benchmark/benchmark.h>

namespace ravo {
namespace {

bool attachToFunds()
{
    const auto attachments = openFile<F_ETC>();
    for (const F_KES& caisse : records(openFile<F_KES>(), 1)) {
        *attachments = F_ETC();
        attachments->ET_Code = parametresSociete().ET_Etablissement;
        attachments->EC_NoCaisse = caisse.KE_Code;
        attachments->EC_PDUCS_ = caisse.KE_DUCS_.P_;
        if (!written(SCREER(attachments)))
            return false;
    }
    return true;
}

void declareQuarter(benchmark::State& state)
{
    const test::WorkFolder folder;
    test::RecordedInteraction user;
    test::MonthCompany company;
    if (!attachToFunds() || !test::hireMany(company, state.range()))
        return state.SkipWithError("the company cannot be prepared");
    company.runMonths(3);

    const OptionsDUCS options{.plage = PlageDUCS::entiere(),
                              .genre = GenreDUCS::Trimestre,
                              .periode = periodOfMonths(1, 2026, 3)};
    for ([[maybe_unused]] auto _ : state) {
        if (DUCS_E_LanceCalcul(options).issue != BilanDUCS::Calculee)
            state.SkipWithError("nothing is declared");
    }
    state.counters["employees"] = benchmark::Counter(
        double(state.range()) * double(state.iterations()), benchmark::Counter::kIsRate);
}

BENCHMARK(declareQuarter)->Arg(1'000)->Arg(10'000)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace
} // namespace ravo
