// How long an employee's record takes to open, and to save, in a company of 30 and of 30,000.
#include "app/shell/sample_session.h"
#include "core/database/transaction.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/runtime/exceptions.h"
#include "features/employees/record/employee_entry.h"
#include "toolkit/screens/standard/standard_context.h"
#include "toolkit/windows/application.h"
#include "toolkit/windows/frame.h"
#include "toolkit/windows/screen_window.h"

#include <QDir>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

using namespace ravo;

namespace {

// Adds copies of the first employee's personnel record, and answers his own record number.
RecordNumber growTo(int staff)
{
    TBaseF set;
    const File<F_SAL> salaries = set.add<F_SAL>();
    SPREMIERE(salaries, 1);
    const RecordNumber first = salaries.recordNumber();
    LIRE_SAL(set, salaries->SA_No_Salarie, LireSal::Fiche);

    Transaction transaction;
    for (int count = SFINFO(salaries).used; count < staff; ++count) {
        set.file<F_RENSSAL>()->SA_Matricule = QString("X%1").arg(count);
        if (!createSalarie(set, LireSal::Fiche))
            throw Error("An employee could not be written.");
    }
    if (!transaction.commit())
        throw Error("The employees could not be written.");
    return first;
}

void run(benchmark::State& state, bool saving)
{
    const RecordNumber record = growTo(int(state.range(0)));
    for (auto _ : state) {
        OuvreSalarieMulti({.record = record});
        TMyMDIChild& ecran = *TMyMDIChild::active();
        ecran.grab();
        if (saving)
            ++recordAs<F_RENSSAL>(ecran.Contexte().temporary(F_RENSSAL::table().number()))
                  ->FP_NumeroSQL;
        ecran.TraiteRequeteEcran(Commande::Valider);
        if (TMyMDIChild::active())
            state.SkipWithError("the record did not close");
        QCoreApplication::processEvents();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
}

} // namespace

int main(int argc, char** argv)
{
    benchmark::Initialize(&argc, argv);
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const TQNApplication application(argc, argv);
    const QTemporaryDir folder;
    QDir::setCurrent(folder.path());
    const SampleSession session(folder.path());
    TMDIWindow frame;
    frame.show();

    // By size, since the company only grows.
    for (const int staff : {30, 30'000}) {
        benchmark::RegisterBenchmark("Open", run, false)->Arg(staff)->Unit(benchmark::kMillisecond);
        benchmark::RegisterBenchmark("OpenAndSave", run, true)
            ->Arg(staff)
            ->Unit(benchmark::kMillisecond);
    }
    benchmark::RunSpecifiedBenchmarks();
}
