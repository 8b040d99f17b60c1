#include "support/core/dialog_check.h"

#include <gtest/gtest.h>

namespace ravo {
// Absent from the test programs that have no database.
[[gnu::weak]] bool companyInTransaction();
} // namespace ravo

namespace ravo::test {

void expectNoTransaction(const QString& dialog)
{
    if (companyInTransaction && companyInTransaction())
        ADD_FAILURE() << "a dialog opens inside a transaction: " << dialog.toStdString();
}

} // namespace ravo::test
