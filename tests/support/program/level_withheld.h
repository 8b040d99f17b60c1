// A user who may not see the employees of one level of confidentiality, and may do all else.
#pragma once

#include "core/session/function_list.h"
#include "core/session/rights.h"

#include <QScopedValueRollback>

namespace ravo::test {

// While it lives.
class LevelWithheld {
public:
    explicit LevelWithheld(int level) : former_(currentRights())
    {
        for (const Fonction& function : functionList()) {
            if (function.hasDetailedRights())
                currentRights().set(function.number(), allRights & ~(1 << level));
        }
    }

private:
    QScopedValueRollback<RightsTable> former_;
};

} // namespace ravo::test
