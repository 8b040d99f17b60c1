// Opens every screen of data/screens/. Values and handlers are checked by Scenario, each time a
// test opens a screen with its real context.
#include "forms/screen_reader.h"
#include "support/core/recorded_interaction.h"
#include "support/core/sandbox.h"
#include "ui/screens/screen_audit.h"
#include "ui/windows/screen_window.h"

namespace ravo::test {
namespace {

TEST(EveryScreen, HasANumberOfItsOwnOpensAndLooksRight)
{
    RecordedInteraction user;
    ASSERT_FALSE(screenFiles().isEmpty());
    for (const int numero : screenFiles().uniqueKeys()) {
        SCOPED_TRACE(screenFiles().values(numero).join(", ").toStdString());
        EXPECT_EQ(screenFiles().count(numero), 1);
        EXPECT_TRUE(visitScreen(numero, [](TMyMDIChild& ecran, int page) {
            EXPECT_EQ(lookDefects(ecran).join("; "), "") << "page " << page;
        }));
        EXPECT_EQ(std::exchange(user.errors, {}).join("; "), "");
    }
}

} // namespace
} // namespace ravo::test
