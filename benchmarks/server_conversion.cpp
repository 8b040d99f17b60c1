// Taking a company to a database server, with so many employees and a year's history of each. It is
// to take a minute for 1,000, and as long for each as with 10,000.
#include "core/maintenance/conversion/server_conversion.h"

#include "core/datamodel/company/company_opening.h"
#include "support/database/sql_server.h"
#include "support/payroll/year_of_pay.h"

#include <QElapsedTimer>
#include <benchmark/benchmark.h>

namespace ravo {
namespace {

void conversion(benchmark::State& state)
{
    const test::WorkFolder folder;
    test::RecordedInteraction user;
    const test::OnTheEngine engine;
    QString path;
    {
        test::MonthCompany company;
        path = GSOC_CheminBase();
        if (!test::writeYearOfPay(company, state.range()) || !QFile::copy(path, "ANNEE.RVB"))
            return state.SkipWithError("the company cannot be written");
    }
    const test::SqlServer server;
    for ([[maybe_unused]] auto _ : state) {
        TConvertRvbToSql converter;
        QElapsedTimer time;
        time.start();
        const auto note = [&](Avancee avancee) {
            state.counters["stage" + std::to_string(int(avancee))] = double(time.elapsed()) / 1000;
        };
        if (!converter.Connect() ||
            !converter.Convertit({.source = "ANNEE.RVB", .cible = "ANNEE.RVB"}, note))
            state.SkipWithError(converter.erreurs().join(' ').toUtf8().constData());
    }
}
BENCHMARK(conversion)->Arg(1'000)->Arg(10'000)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace
} // namespace ravo
