// The whole program: the administrator in the main window, on the sample company.
#pragma once

#include "app/shell/main_window.h"
#include "app/shell/root/root_window.h"
#include "app/shell/sample_session.h"
#include "core/datamodel/company/company_opening.h"
#include "core/session/users.h"
#include "support/database/sql_server.h"
#include "support/sample/sample_fixture.h"
#include "support/ui/scenario.h"

#include <QDir>

namespace ravo::test {

struct ProgramWindow : MainWindow {
    RootWindow root{*this};
};

// With no company open, it shows the welcome screen.
inline std::unique_ptr<TMDIWindow> makeProgramWindow()
{
    return std::make_unique<ProgramWindow>();
}

inline std::unique_ptr<TMDIWindow> makeMainWindow()
{
    return std::make_unique<MainWindow>();
}

class ProgramTest : public ::testing::Test {
protected:
    explicit ProgramTest(SampleCompany company = SampleCompany::Demo)
        : session(QDir::currentPath(), company, provideSample)
    {
        if (askedServer)
            askedServer->installServer();
        closeCompany();
        EXPECT_TRUE(setWaitingAssistant(codeAdministrateur, false));
        user.run([=, this] { window().root.ROOTUNIT_OuvreSociete(sampleCompanyPath(company)); });
    }

    ProgramWindow& window() { return static_cast<ProgramWindow&>(user.frame()); }

    const std::unique_ptr<SqlServer> askedServer = serverIfAsked();
    SampleSession session;
    Scenario user{makeProgramWindow};
};

} // namespace ravo::test
