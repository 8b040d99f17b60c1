// How long a list of 30,000 records of an employee's size takes to open and to sort.
#include "core/forms/screen_reader.h"
#include "support/core/sandbox.h"
#include "support/database/staff.h"
#include "support/payroll/year_of_pay.h"
#include "toolkit/fields/lists/list_field.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/toolkit.h"
#include "toolkit/windows/application.h"
#include "toolkit/windows/frame.h"
#include "toolkit/windows/screen_window.h"

#include <QDir>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

using namespace ravo;

namespace {

constexpr int agents = 30'000;
constexpr int ecran = 951;
constexpr char description[] = R"(<Ecran Title="Agents" ToolbarName="liste" W="1000" H="520"><Liste>
    <Colonne Label="Code" CodeFile="5" CodeChamp="1"/>
    <Colonne Label="Nom" CodeFile="5" CodeChamp="2"/>
    <Colonne Label="Service" CodeFile="5" CodeChamp="3"/>
    <Colonne Label="Entrée" TypeChamp="date" CodeFile="5" CodeChamp="4"/>
    <Colonne Label="Salaire" TypeChamp="montant" CodeFile="5" CodeChamp="5"/></Liste></Ecran>)";

struct ListeAgents : ContexteListe {
    File<F_AGENT> agent = files().add<F_AGENT>();

    ListeAgents()
    {
        agent->Code = "015000";
        FSS_L_InitContexteListe({.fichier = agent});
        FSS_L_DeclareRecherche(agent->Code, agent->Nom);
        const ValueRef values[] = {agent->Code, agent->Nom, agent->Service, agent->Entree,
                                   agent->Salaire};
        for (int number = 0; const ValueRef& value : values)
            bind(5, ++number, value);
    }
};

TList2& openList(benchmark::State& state)
{
    OuvreEcran(ecran, std::make_shared<ListeAgents>(), {.workspace = true});
    TList2& list = *TMyMDIChild::active()->find<TList2>();
    list.grab();
    if (list.rowCount() != agents)
        state.SkipWithError("rows are missing");
    return list;
}

void close(TList2& list)
{
    list.ecran().FermeEcran(0);
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

void Open(benchmark::State& state)
{
    for (auto _ : state)
        close(openList(state));
}

void OpenAndSort(benchmark::State& state)
{
    for (auto _ : state) {
        TList2& list = openList(state);
        list.TriColonne(1);
        close(list);
    }
}

BENCHMARK(Open)->Unit(benchmark::kMillisecond);
BENCHMARK(OpenAndSort)->Unit(benchmark::kMillisecond);

} // namespace

int main(int argc, char** argv)
{
    benchmark::Initialize(&argc, argv);
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const TQNApplication application(argc, argv);
    initialiseToolkit();

    const QTemporaryDir folder;
    QDir::setCurrent(folder.path());
    test::writeFile(QString("%1.xml").arg(ecran), description);
    setScreenOverrideFolder(folder.path());
    test::Staff staff;
    staff.hireMany(agents);

    TMDIWindow frame;
    frame.show();
    benchmark::RunSpecifiedBenchmarks();
}
