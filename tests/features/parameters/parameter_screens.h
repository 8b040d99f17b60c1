// A company on the standard plan, and a user in front of its models and questions.
#pragma once

#include "core/database/company/bases.h"
#include "support/payroll/payroll_fixture.h"
#include "support/print/printed_pdf.h"
#include "support/ui/scenario.h"

namespace ravo::test {

class ParameterScreens : public ::testing::Test, public PayrollCompany {
protected:
    void expectMessage(int number, const QString& answer = "OK")
    {
        ASSERT_FALSE(user.messages().empty());
        EXPECT_EQ(user.messages().back(), number);
        user.click(answer);
    }

    Scenario user;
};

} // namespace ravo::test
