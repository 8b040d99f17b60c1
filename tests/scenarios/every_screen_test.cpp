// Opens every screen of data/screens/: on the sample company with its real context when it has
// declared a sample, and empty otherwise.
#include "app/shell/sample_session.h"
#include "core/database/company/bases.h"
#include "core/datamodel/binder/standard_binder.h"
#include "core/forms/screen_reader.h"
#include "support/core/recorded_interaction.h"
#include "support/core/sandbox.h"
#include "support/database/sql_server.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/screen_window.h"

#include <QDir>

namespace ravo::test {
namespace {

void visitEveryScreen()
{
    RecordedInteraction user;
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

TEST(EveryScreen, HasANumberOfItsOwnOpensAndLooksRight)
{
    const SampleSession session(QDir::currentPath());
    visitEveryScreen();
}

// Also in the families of fields that no sample shows.
TEST(EveryScreen, NamesOnlyFieldsThatExist)
{
    const std::function<void(const ScreenItem&)> check = [&](const ScreenItem& item) {
        EXPECT_FALSE(namedField(item.champ.NomDonnee).misspelt())
            << item.champ.NomDonnee.toStdString();
        std::ranges::for_each(item.children, check);
    };
    for (const int numero : screenFiles().uniqueKeys()) {
        SCOPED_TRACE(numero);
        check(readScreen(numero).root);
    }
}

TEST(EveryScreen, DoesTheSameOnAServer)
{
    const SqlServer server;
    const SampleSession session(QDir::currentPath());
    ASSERT_TRUE(GSOC_ModeSQL());
    visitEveryScreen();
}

} // namespace
} // namespace ravo::test
