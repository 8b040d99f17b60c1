// The whole program: the administrator in the main window, on the sample company.
#pragma once

#include "shell/main_window.h"
#include "shell/sample_session.h"
#include "support/ui/scenario.h"

#include <QDir>

namespace ravo::test {

inline std::unique_ptr<TMDIWindow> makeMainWindow()
{
    return std::make_unique<MainWindow>();
}

class ProgramTest : public ::testing::Test {
protected:
    MainWindow& window() { return static_cast<MainWindow&>(user.frame()); }

    SampleSession session{QDir::currentPath()};
    Scenario user{makeMainWindow};
};

} // namespace ravo::test
