// A user who may not see the employees of one level of confidentiality, and may do all else.
#pragma once

#include "core/database/company/bases.h"
#include "core/datamodel/employee/employee_access.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/session/function_list.h"
#include "core/session/rights.h"

#include <QScopedValueRollback>

#include <gtest/gtest.h>

namespace ravo::test {

inline void putAtLevel(int level, const QString& matricule)
{
    const auto salaries = openFile<F_SAL>();
    ASSERT_TRUE(found(ChercheSalarie(salaries, matricule)));
    salaries->SA_Confidentialite = level;
    ASSERT_TRUE(written(SMODIFIER(salaries)));
}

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
