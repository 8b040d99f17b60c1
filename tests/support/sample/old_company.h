// Three employees at 2,000.00, of which a contribution takes 10 %, after a closed month.
#pragma once

#include "support/payroll/month_fixture.h"

namespace ravo::test {

// Where the version's files are: the tests' product folder.
void installHere();

void payThree(MonthCompany& company);

class OldCompany : public MonthTest {
protected:
    OldCompany();

    // Each has his name and his bank account, and is paid 1,800.00 net.
    void expectTwoThousand(const QStringList& codes = {"0001", "0002", "0003"});
};

} // namespace ravo::test
