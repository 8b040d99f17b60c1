// The monthly reports of a company, as PDF files.
#include "core/payroll/employees/criteria.h"
#include "core/printing/print_job.h"
#include "core/report-objects/report_kinds.h"
#include "core/session/start_up.h"
#include "features/reports/payroll/items/contribution_reports.h"
#include "features/reports/payroll/items/item_reports.h"
#include "support/payroll/year_of_pay.h"
#include "toolkit/preview/printing.h"

#include <QApplication>
#include <benchmark/benchmark.h>

namespace ravo {
namespace {

void printReport(benchmark::State& state, int genre)
{
    const test::WorkFolder folder;
    test::PayrollCompany company;
    if (!test::hireMany(company, state.range()) || company.calculateAll().calcules != state.range())
        return state.SkipWithError("the payslips cannot be calculated");

    for ([[maybe_unused]] auto _ : state) {
        const auto edition = createEdition(genre);
        edition->output = pagesTo(ModeSortie::Pdf, folder.filePath("report.pdf"));
        if (edition->execute() != ResultatEdition::Faite)
            state.SkipWithError("the report is not made");
    }
    state.counters["per 1,000 employees"] =
        benchmark::Counter(double(state.range()) * double(state.iterations()) / 1000,
                           benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}

BENCHMARK_CAPTURE(printReport, ledger, GenreEdition::LivreDePaie)
    ->Arg(1'000)
    ->Arg(10'000)
    ->Iterations(1)
    ->Unit(benchmark::kSecond);
BENCHMARK_CAPTURE(printReport, contributions, GenreEdition::EtatDesCotisations)
    ->Arg(1'000)
    ->Arg(10'000)
    ->Iterations(1)
    ->Unit(benchmark::kSecond);

} // namespace
} // namespace ravo

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    ravo::installPrinting();
    ravo::AtStartUp::run();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
