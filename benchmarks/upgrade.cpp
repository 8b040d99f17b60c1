// Opening a company of version 1.70, with so many employees and a year's history of each. It is to
// take 3 minutes for 10,000, and as long for each as with 1,000.
#include "core/datamodel/company/company_opening.h"
#include "core/datamodel/records/F_HBNS.h"
#include "core/datamodel/records/F_HCOT.h"
#include "core/datamodel/records/F_HCUM.h"
#include "core/maintenance/upgrade/structure_upgrade.h"
#include "support/payroll/year_of_pay.h"
#include "support/sample/old_base.h"
#include "support/sample/old_company.h"

#include <benchmark/benchmark.h>

namespace ravo {
namespace {

bool writeCompany(int64_t employees)
{
    test::MonthCompany company;
    if (!test::writeYearOfPay(company, employees))
        return false;
    test::writeOldBase("ANCIENNE.RVB");
    return true;
}

void upgrade(benchmark::State& state)
{
    const test::WorkFolder folder;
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
