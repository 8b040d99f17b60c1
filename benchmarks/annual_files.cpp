// A year's DAS and its exchange with a declaration program, in a company with eleven closed months.
#include "core/datamodel/helpers/quarters.h"
#include "features/das/rules/das_file.h"
#include "features/das/rules/das_preparation.h"
#include "features/exchange/rules/exchange.h"
#include "support/payroll/month_fixture.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

namespace ravo {
namespace {

constexpr int months = 11;

void declareYear(benchmark::State& state)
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

    const auto rate = [&](const char* name, const QElapsedTimer& since) {
        state.counters[name] = double(state.range()) * 1000 / double(since.elapsed());
    };
    const DemandeEchange exchange{.periode = periodOfMonths(1, 2026, months),
                                  .parcourt = [](const DemandeEchange::Visite& visite) {
                                      for (const F_SAL& salarie : records(openFile<F_SAL>(), 1)) {
                                          if (!visite(salarie))
                                              return;
                                      }
                                  }};
    for ([[maybe_unused]] auto _ : state) {
        QElapsedTimer timer;
        timer.start();
        const BilanDAS bilan =
            DAS_X2_PrepareDeclaration({.deposant = parametresSociete().ET_Etablissement.text()});
        rate("prepared/s", timer);
        if (bilan.issue != BilanDAS::Preparee || bilan.salaries != state.range())
            state.SkipWithError("somebody is not prepared");

        timer.restart();
        const FichierDAS file = BDAS_G_ConstruitFichier({});
        state.counters["DAS file (s)"] = double(timer.elapsed()) / 1000;
        if (file.salaries != state.range())
            state.SkipWithError(qPrintable("somebody is not declared " + file.refus));

        timer.restart();
        const EchangeEcrit written = ecritEchange(exchange, "exchange.txt");
        rate("exchanged/s", timer);
        if (QFileInfo("exchange.txt").size() < 1000 * state.range())
            state.SkipWithError("the exchange is not written");
    }
}

BENCHMARK(declareYear)->Arg(1'000)->Arg(4'000)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace
} // namespace ravo

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
