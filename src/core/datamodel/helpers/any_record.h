// The test behind "is this code still in use?".
#pragma once

#include "core/database/company/bases.h"
#include "core/database/read_guard.h"

namespace ravo {

// Whether a record of that file passes the test. None of the caller's files moves. Null is the open
// company.
template <typename R, typename Test>
bool anyRecord(Test test, const TDescripteurBase* bases = nullptr)
{
    const ReadGuard reads;
    for (const R& record : records(openFile<R>(bases), 1)) {
        if (test(record))
            return true;
    }
    return reads.failed(); // what could not be read is not known to be unused
}

} // namespace ravo
