// The test behind "is this code still in use?".
#pragma once

#include "database/company/bases.h"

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

} // namespace ravo
