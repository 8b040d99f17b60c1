// A company on the standard plan, and a user in front of its settings.
#pragma once

#include "core/database/company/bases.h"
#include "core/session/commands.h"
#include "features/company/registration.h"
#include "support/payroll/payroll_fixture.h"
#include "support/print/printed_pdf.h"
#include "support/ui/scenario.h"

namespace ravo::test {

class CompanyScreens : public ::testing::Test, public PayrollCompany {
protected:
    CompanyScreens() { registerCompanyScreens(); }

    void menu(int commande)
    {
        user.run([=] { runCommand(commande); });
    }

    void expectMessage(int number)
    {
        ASSERT_FALSE(user.messages().empty());
        EXPECT_EQ(user.messages().back(), number) << user.boxText().toStdString();
        user.click("OK");
    }

    Scenario user;
};

} // namespace ravo::test
