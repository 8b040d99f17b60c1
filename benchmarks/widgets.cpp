// The widgets on a PostgreSQL server, with a year of closed months. For 10,000 employees, the six
// are to refresh in 1 second, and the list of employees to show those of one of them in 0.2.
#include "core/database/sql/server/installation.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/payroll/constants/cumul_numbers.h"
#include "core/platform/paths.h"
#include "core/session/widgets/widget_filter.h"
#include "core/session/widgets/widget_store.h"
#include "features/employees/list/list_kinds.h"
#include "support/database/sql_server.h"
#include "support/payroll/year_of_pay.h"
#include "toolkit/fields/lists/list_field.h"
#include "toolkit/screens/toolkit.h"
#include "toolkit/windows/application.h"
#include "toolkit/windows/frame.h"
#include "toolkit/windows/screen_window.h"

#include <benchmark/benchmark.h>

namespace ravo {
namespace {

bool fill(test::PayrollCompany& company, int64_t employees)
{
    constexpr int months = 12;
    const File<F_HCUM> history = openFile<F_HCUM>();
    Transaction transaction;
    for (int64_t employee = 1; employee <= employees; ++employee) {
        const QString matricule = test::matriculeOfNumber(employee);
        const int numero = company.hirePaid(matricule, 1900 + double(employee % 3000));
        for (int month = 1; month <= months; ++month) {
            SVIDER(history);
            history->SA_Matricule = matricule;
            history->SA_No_Salarie = numero;
            history->HU_Constante = Cumul::Brut;
            history->HU_Date = JourDepuisDate(28, month, 2025);
            history->HU_ValeurCumul = 2000;
            if (!written(SCREER(history)))
                return false;
        }
    }
    return transaction.commit();
}

// The list filtered by the second widget.
constexpr int payslipsToCalculate = 248;

void widgets(benchmark::State& state)
{
    const test::SqlServer server;
    const test::WorkFolder folder;
    setProductFolder(folder.path());
    QFile::link(dataFolder() + "portal/widgets", productPath("widgets"));
    test::PayrollCompany company;
    if (!fill(company, state.range()))
        return state.SkipWithError("the employees cannot be stored");

    TWidgets widgets("___", [](int) { return true; });
    std::vector<TWidget> all = widgets.tous();
    for (TWidget& widget : all)
        widget.affiche = true;
    widgets.store(std::move(all));
    widgets.connecte(serverOfCompany(GSOC_CheminBase()));
    setWidgetsCourants(&widgets);
    TMDIWindow frame;
    frame.resize(1366, 768);
    frame.show();
    SAL_L_OuvreListe(GenreListe::Fiches);
    TMyMDIChild& list = *TMyMDIChild::active();

    for ([[maybe_unused]] auto _ : state) {
        state.counters["refresh (s)"] = test::secondsOf([&] {
            for (int shown = 0; shown < widgets.nombre(); ++shown)
                widgets.Actualise(shown);
        });
        state.counters["filter (s)"] = test::secondsOf([&] {
            list.TraiteCommande({Command::Screen, payslipsToCalculate});
            list.grab();
        });
        state.counters["listed"] = list.find<TList2>()->rowCount();
    }
    list.FermeEcran(0);
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    setWidgetsCourants(nullptr);
}
BENCHMARK(widgets)->Arg(1000)->Arg(10'000)->Unit(benchmark::kSecond)->Iterations(1);

} // namespace
} // namespace ravo

int main(int argc, char** argv)
{
    benchmark::Initialize(&argc, argv);
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const ravo::TQNApplication application(argc, argv);
    ravo::initialiseToolkit();
    benchmark::RunSpecifiedBenchmarks();
}
