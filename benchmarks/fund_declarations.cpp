// The quarter's declarations to the funds, once its three months are closed.
#include "core/database/company/bases.h"
#include "core/datamodel/helpers/quarters.h"
#include "features/ducs/rules/ducs_computation.h"
#include "support/payroll/month_fixture.h"

#include <QCoreApplication>
#include <QTemporaryDir>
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
    const QTemporaryDir folder;
    QDir::setCurrent(folder.path());
    test::RecordedInteraction user;
    test::MonthCompany company;
    Transaction hiring;
    for (int employee = 1; employee <= state.range(); ++employee)
        company.hirePaid(QString::number(employee).rightJustified(6, '0'), 1900 + employee % 3000);
    if (!attachToFunds() || !hiring.commit())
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

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
