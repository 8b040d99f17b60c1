// What the lists of parameters share when they show and delete a record.
#pragma once

#include "database/company/bases.h"
#include "screens/common/standard_plan.h"
#include "session/reservations.h"

namespace ravo {

// Whether a record of that file passes the test. None of the caller's files moves.
template <typename R, typename Test>
bool anyRecord(Test test)
{
    for (const R& record : records(openFile<R>(), 1)) {
        if (test(record))
            return true;
    }
    return false;
}

// A record that only holds a code while its creation screen is open.
inline bool isStub(Byte indicateurs)
{
    return indicateurs & IndicateurPlan::CodeReserve;
}

inline Reservation reserveDeletion()
{
    constexpr int traitementSuppression = 2220;
    return ReserveTraitement(traitementSuppression);
}

} // namespace ravo
