// Makes every calculated payslip ready to close, for a test that has no use for the pages.
#pragma once

#include "core/database/file_set.h"
#include "core/database/transaction.h"
#include "core/datamodel/employee/payroll_state.h"
#include "core/datamodel/records/F_SAL.h"
#include "core/payroll/employees/pay_state.h"
#include "core/payroll/periods/period_closing.h"

#include <gtest/gtest.h>

namespace ravo::test {

inline void markAllPrinted()
{
    TBaseF set;
    Transaction transaction;
    for (const F_SAL& salarie : records(set.add<F_SAL>(), 1)) {
        if (salarie.SA_Etat_Paie == EtatPaie::Calcule) {
            ASSERT_TRUE(markBulletinEdite(set));
        }
    }
    ASSERT_TRUE(transaction.commit());
}

} // namespace ravo::test
