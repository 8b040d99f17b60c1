// Opening a company of version 1.70, with so many employees and a year's history of each. It is to
// take 3 minutes for 10,000, and as long for each as with 1,000.
#include "core/datamodel/company/company_opening.h"
#include "core/datamodel/records/F_HAFF.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/maintenance/upgrade/structure_upgrade.h"
#include "support/sample/old_base.h"
#include "support/sample/old_company.h"

#include <QCoreApplication>
#include <QDir>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

namespace ravo {
namespace {

QString matricule(int64_t employee)
{
    return QString::number(employee).rightJustified(6, '0');
}

// Everybody's closed months are those of employee 1.
template <DictionaryRecord R>
bool copyHistory(int64_t employees)
{
    const File<R> file = openFile<R>();
    std::vector<R> first;
    for (const R& record : records(file, 0))
        first.push_back(record);
    for (int64_t employee = 2; employee <= employees; ++employee) {
        for (const R& record : first) {
            *file = record;
            file->SA_No_Salarie = int(employee);
            file->SA_Matricule = matricule(employee);
            if (!written(SCREER(file)))
                return false;
        }
    }
    return true;
}

bool writeCompany(int64_t employees)
{
    test::MonthCompany company;
    company.hirePaid(matricule(1), 2500);
    company.runMonths(12);
    {
        Transaction transaction;
        for (int64_t employee = 2; employee <= employees; ++employee)
            company.hirePaid(matricule(employee), 2500);
        if (!copyHistory<F_HAFF>(employees) || !copyHistory<F_HBNS>(employees) ||
            !copyHistory<F_HCOT>(employees) || !copyHistory<F_HCUM>(employees) ||
            !transaction.commit())
            return false;
    }
    test::writeOldBase("ANCIENNE.RVB");
    return true;
}

void upgrade(benchmark::State& state)
{
    const QTemporaryDir folder;
    QDir::setCurrent(folder.path());
    test::RecordedInteraction user;
    test::installHere();
    if (!writeCompany(state.range()))
        return state.SkipWithError("the company cannot be written");
    for ([[maybe_unused]] auto _ : state) {
        if (!openBases(nullptr, "ANCIENNE.RVB") ||
            VER_X_MiseAJourStructure() != ResultatMiseAJour::Faite)
            state.SkipWithError("the company is not upgraded");
    }
    state.counters["closed lines"] =
        SFINFO(openFile<F_HBNS>()).used + SFINFO(openFile<F_HCOT>()).used;
    state.counters["closed cumuls"] = SFINFO(openFile<F_HCUM>()).used;
    closeCompany();
}
BENCHMARK(upgrade)->Arg(1'000)->Arg(10'000)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace
} // namespace ravo

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
