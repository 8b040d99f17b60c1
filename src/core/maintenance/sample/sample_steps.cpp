#include "core/maintenance/sample/sample_steps.h"

#include "core/database/transaction.h"
#include "core/runtime/exceptions.h"

namespace ravo::sample {

void Build::writeAll(const QString& fileName,
                     const std::function<void(PlanWriter&, const PlanEntry&)>& write) const
{
    Transaction transaction;
    for (const PlanEntry& entry : writer.entries(fileName))
        write(writer, entry);
    if (!transaction.commit())
        throw Error(fileName + " ne peut être écrit.");
}

// clang-format off
void addCompany(Build& build);
void addStaff(Build& build);
void addReports(Build& build);
void addDucs(Build& build);
void addDocuments(Build& build);
void addDeclarations(Build& build);
void addTime(Build& build);
void addLoans(Build& build);
void addAccounting(Build& build);
void addExchange(Build& build);
void addTraining(Build& build);
void addSkills(Build& build);

std::span<const Step> steps()
{
    static constexpr Step all[] = {
        addCompany,
        addStaff,
        addReports,
        addDucs,
        addDocuments,
        addDeclarations,
        addTime,
        addLoans,
        addAccounting,
        addExchange,
        addTraining,
        addSkills,
    };
    return all;
}
// clang-format on

} // namespace ravo::sample
