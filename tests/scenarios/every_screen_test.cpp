// Opens every screen of data/screens/: on the sample company with its real context when it has
// declared a sample, and empty otherwise.
#include "forms/screen_reader.h"
#include "shell/sample_session.h"
#include "support/core/recorded_interaction.h"
#include "support/core/sandbox.h"
#include "ui/screens/screen_audit.h"
#include "ui/windows/screen_window.h"

#include <QDir>

namespace ravo::test {
namespace {

TEST(EveryScreen, HasANumberOfItsOwnOpensAndLooksRight)
{
    RecordedInteraction user;
    const SampleSession session(QDir::currentPath());
    ASSERT_FALSE(screenFiles().isEmpty());
    for (const int numero : screenFiles().uniqueKeys()) {
        SCOPED_TRACE(screenFiles().values(numero).join(", ").toStdString());
        EXPECT_EQ(screenFiles().count(numero), 1);
        EXPECT_TRUE(visitScreen(numero, [](TMyMDIChild& ecran, int page) {
            EXPECT_EQ(lookDefects(ecran).join("; "), "") << "page " << page;
            if (hasScreenSample(ecran.NumeroEcran())) {
                EXPECT_EQ(wiringDefects(ecran).join("; "), "") << "page " << page;
            }
        }));
        EXPECT_EQ(std::exchange(user.errors, {}).join("; "), "");
    }
}

} // namespace
} // namespace ravo::test
