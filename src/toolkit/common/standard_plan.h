// What the screens of items, constants and funds share about the standard plan: users only look at
// it, and those who maintain it start the program with "/PPK".
#pragma once

#include "core/database/record_file.h"
#include "core/database/transaction.h"
#include "core/datamodel/tables/plan_flags.h"
#include "core/forms/marks/marked_set.h"
#include "core/runtime/stored_types.h"

namespace ravo {

bool maintenanceDuPlan();
bool planEnLectureSeule();

// For a creation or a deletion: false, once the user is told, in a plan that he may not change.
bool requirePlanModifiable();

struct CommandCall;
enum class Check;
// The test of commands 1 and 2 there: nothing is written, and saving says why.
Check refuseDansLePlan(CommandCall& call);

// Stamps a record that is being saved.
void dateLaModification(Day& modification, Day& effet);

void reportFlagNotWritten();

// Sets or clears a flag of the records that `wanted` accepts: of all of them, or of none.
template <typename R, typename Wanted>
void setIndicateur(const File<R>& file, Byte R::*indicateurs, Byte bit, bool on, Wanted wanted)
{
    Transaction transaction;
    for (R& record : records(file, 1)) {
        if (!wanted())
            continue;
        record.*indicateurs = on ? record.*indicateurs | bit : record.*indicateurs & ~bit;
        if (!written(SMODIFIER(file))) {
            transaction.rollback();
            return reportFlagNotWritten();
        }
    }
    if (!transaction.commit())
        reportFlagNotWritten();
}

// Reverses a flag of the current record. When records are marked, they take that value instead.
template <typename R>
void basculeIndicateur(const File<R>& file, Byte R::*indicateurs, Byte bit,
                       const EnsembleMarques* marques)
{
    const RecordNumber current = file.recordNumber();
    setIndicateur(file, indicateurs, bit, !((*file).*indicateurs & bit), [&] {
        return SELECT_Compte(marques) > 0 ? marques->contains(file.recordNumber())
                                          : file.recordNumber() == current;
    });
}

} // namespace ravo
