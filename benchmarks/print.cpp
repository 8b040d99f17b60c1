// The cost of a printed page must not depend on the length of the job, nor memory grow with it.
#include "core/platform/paths.h"
#include "core/printing/print_job.h"
#include "toolkit/preview/pdf.h"

#include <QGuiApplication>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>
#include <sys/resource.h>

namespace ravo {
namespace {

constexpr int RowsPerPage = 45;

QString spoolPath()
{
    return productPath("pages.spo");
}

int writeSpool(int pages)
{
    int row = 0;
    QString name = "Éléonore de La Fontaine", message = "Bulletin calculé, net à payer 1 234,56 €";
    const auto read = [&](DemandeFiche mode) {
        row += mode != DemandeFiche::NouvellePage;
        return ReponseFiche::preteSi(row <= pages * RowsPerPage);
    };
    IMPRESS_LanceEdition("RAPPSTD",
                         [&](const DescripteurChamp& field) {
                             return field.CodeChamp == 2   ? ValueRef(name)
                                    : field.CodeChamp == 3 ? ValueRef(message)
                                                           : ValueRef(row);
                         },
                         {.levels = {{0, {read, [] { return Blocs{1}; }}}},
                          .output = pagesTo(ModeSortie::Spool, spoolPath())});
    return IMPRESS_DerniereLivraison().pages;
}

void report(benchmark::State& state, int pages)
{
    using benchmark::Counter;
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    state.counters["per_page"] =
        Counter(pages, Counter::kIsIterationInvariantRate | Counter::kInvert);
    state.counters["peak_MB"] = double(usage.ru_maxrss) / 1024;
}

void Spool(benchmark::State& state)
{
    int pages = 0;
    for (auto _ : state)
        pages = writeSpool(int(state.range(0)));
    report(state, pages);
}
BENCHMARK(Spool)->Arg(10)->Arg(5000)->Unit(benchmark::kMillisecond);

void Pdf(benchmark::State& state)
{
    const int pages = writeSpool(int(state.range(0)));
    for (auto _ : state) {
        if (!convertSpoolToPdf(spoolPath(), productPath("pages.pdf")))
            state.SkipWithError("no PDF");
    }
    report(state, pages);
}
BENCHMARK(Pdf)->Arg(1)->Arg(10)->Arg(5000)->Unit(benchmark::kMillisecond);

} // namespace
} // namespace ravo

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    benchmark::Initialize(&argc, argv);
    const QGuiApplication application(argc, argv);
    const QTemporaryDir productFolder;
    ravo::setProductFolder(productFolder.path());
    benchmark::RunSpecifiedBenchmarks();
}
