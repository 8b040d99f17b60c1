// Reading an employee and writing him back, with no calculation: a personnel record, 30 payslip
// lines and 40 cumuls, committed by hundreds. Compare with the rate of a whole payroll run.
#include "core/datamodel/employee/employee_access.h"
#include "core/database/transaction.h"
#include "core/datamodel/company/company_opening.h"
#include "core/datamodel/lines/cumuls.h"
#include "core/datamodel/lines/payslip_lines.h"

#include <QTemporaryDir>
#include <benchmark/benchmark.h>

namespace ravo {
namespace {

constexpr int lineCount = 30;
constexpr int cumulCount = 40;
constexpr int commitEvery = 100;

void changeEveryLine(TBaseF& set, double amount)
{
    Class_BulletinSalarie& bulletin = Get_PBulletinSalarie(set);
    for (int rubrique = 1; rubrique <= lineCount; ++rubrique) {
        F_COTSAL& ligne = *bulletin.LigneLibre<F_COTSAL>(rubrique);
        ligne.CB_Rub_.Valeurs_.MontantSal += amount;
        bulletin.MarqueModifiee(ligne);
    }
    Class_CumulSalarie& cumuls = Get_PCumulSalarie(set);
    for (int numero = 1; numero <= cumulCount; ++numero) {
        F_CUMSAL& cumul = *cumuls.LigneLibre<F_CUMSAL>(numero);
        cumul.VB_.ValeurCum_.Intermediaire += amount;
        cumuls.MarqueModifiee(cumul);
    }
}

bool hire(TBaseF& set, int employees)
{
    Transaction transaction;
    for (int numero = 1; numero <= employees; ++numero) {
        LIRE_SAL(set, 0, LireSal::Tout);
        set.file<F_RENSSAL>()->SA_Matricule = QString::number(numero);
        changeEveryLine(set, 1);
        if (!createSalarie(set))
            return false;
    }
    return transaction.commit();
}

bool rewrite(TBaseF& set, int employees)
{
    Transaction transaction;
    for (int numero = 1; numero <= employees; ++numero) {
        LIRE_SAL(set, numero, LireSal::Tout);
        set.file<F_RENSSAL>()->FP_GHR_CumulAnnuelHS += 1;
        changeEveryLine(set, 1);
        if (!ecrire_Sal_0(set, numero, LireSal::Tout) ||
            (numero % commitEvery == 0 && !transaction.commitAndContinue()))
            return false;
    }
    return transaction.commit();
}

void ReadAndRewrite(benchmark::State& state)
{
    const int employees = int(state.range(0));
    const QTemporaryDir folder;
    TBaseF set;
    bool sound = createCompany(folder.filePath("BANC.RVB"), {.raison = "Banc d'essai"}) &&
                 hire(set, employees);
    for (auto _ : state)
        sound = sound && rewrite(set, employees);
    if (!sound)
        state.SkipWithError("a write failed");
    state.SetItemsProcessed(state.iterations() * employees);
    closeCompany();
}

BENCHMARK(ReadAndRewrite)->Arg(1000)->Arg(30000)->Iterations(1)->UseRealTime();

} // namespace
} // namespace ravo
