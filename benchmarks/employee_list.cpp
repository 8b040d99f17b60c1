// The employee list of a company of 30,000: opening it, and what the user then does with it.
#include "core/database/company/bases.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company_opening.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/payroll/employees/criteria.h"
#include "features/employees/list/list_kinds.h"
#include "toolkit/fields/lists/list_field.h"
#include "toolkit/screens/lists/list_commands.h"
#include "toolkit/screens/toolkit.h"
#include "toolkit/windows/application.h"
#include "toolkit/windows/frame.h"
#include "toolkit/windows/screen_window.h"

#include <QDir>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

using namespace ravo;

namespace {

constexpr int employees = 30'000;

bool hireEverybody()
{
    TBaseF set;
    Transaction transaction;
    for (int numero = 1; numero <= employees; ++numero) {
        LIRE_SAL(set, 0, LireSal::Fiche);
        F_RENSSAL& fiche = set.file<F_RENSSAL>();
        fiche.SA_Matricule = QString("%1").arg(numero, 6, 10, QChar('0'));
        fiche.FP_Identite_.Nom = QString("NOM%1").arg(numero * 7919 % employees);
        fiche.FP_Etab_.Code = QString::number(numero % 5);
        fiche.FP_Affectation_.Departement = QString("D%1").arg(numero % 8);
        fiche.FP_Affectation_.Service = QString("S%1").arg(numero % 21);
        fiche.FP_MatriculeSuperieurHie = QString("%1").arg(numero % 500 + 1, 6, 10, QChar('0'));
        fiche.FP_Salaire_.EtaPaie = numero % 2 ? EtatPaie::ACalculer : EtatPaie::Calcule;
        if (!createSalarie(set, LireSal::Fiche))
            return false;
    }
    return transaction.commit();
}

class OpenList {
public:
    OpenList(benchmark::State& state, GenreListe genre = GenreListe::Fiches)
    {
        SAL_L_OuvreListe(genre);
        ecran_ = TMyMDIChild::active();
        ecran_->grab();
        if (list().rowCount() != employees)
            state.SkipWithError("rows are missing");
    }
    ~OpenList()
    {
        ecran_->FermeEcran(0);
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }

    TList2& list() const { return *ecran_->find<TList2>(); }
    void send(int commande) const { ecran_->TraiteCommande({Command::Screen, commande}); }

private:
    TMyMDIChild* ecran_;
};

void Open(benchmark::State& state)
{
    for (auto _ : state)
        const OpenList open(state);
}

void Filter(benchmark::State& state)
{
    constexpr int calcules = 5;
    const OpenList open(state);
    for (auto _ : state)
        open.send(CommandeListe::PremierEtat + calcules);
}

void SwitchTree(benchmark::State& state)
{
    const OpenList open(state);
    for (auto _ : state) {
        open.send(CommandeListe::VoletSuperieurs);
        open.send(CommandeListe::VoletOrganisation);
    }
}

void TickAll(benchmark::State& state)
{
    const OpenList open(state, GenreListe::Acomptes);
    for (auto _ : state)
        open.send(Commande::ToutMarquer);
}

void OpenSortedByServiceAndName(benchmark::State& state)
{
    const File<F_SEL> criteres = openFile<F_SEL>();
    ChargeSelectionUtilisateur(criteres, TypeSelection::Criteres);
    TRIS_InsereCritere(criteres, GenreCritere::Service, 1);
    TRIS_InsereCritere(criteres, GenreCritere::Nom);
    if (!written(SMODIFIER(criteres)))
        state.SkipWithError("the order was not stored");
    Open(state);
}

BENCHMARK(Open)->Unit(benchmark::kMillisecond);
BENCHMARK(Filter)->Unit(benchmark::kMillisecond);
BENCHMARK(SwitchTree)->Unit(benchmark::kMillisecond);
BENCHMARK(TickAll)->Unit(benchmark::kMillisecond);
// Last: the order stays.
BENCHMARK(OpenSortedByServiceAndName)->Unit(benchmark::kMillisecond);

} // namespace

int main(int argc, char** argv)
{
    benchmark::Initialize(&argc, argv);
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const TQNApplication application(argc, argv);
    initialiseToolkit();
    initialiseDatamodel();

    const QTemporaryDir folder;
    QDir::setCurrent(folder.path());
    if (!createCompany(folder.filePath("BANC.RVB"), {.raison = "Banc d'essai"}) || !hireEverybody())
        return 1;
    {
        TMDIWindow frame;
        frame.resize(1366, 768);
        frame.show();
        benchmark::RunSpecifiedBenchmarks();
    }
    closeCompany();
}
