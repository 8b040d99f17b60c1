// The home page of an installation that has the portal.
#include "app/shell/home/portal.h"
#include "core/database/company/bases.h"
#include "core/platform/paths.h"
#include "core/session/installation_settings.h"
#include "support/program/program_fixture.h"

#include <QDir>
#include <QTextBrowser>

namespace ravo::test {
namespace {

class Portal : public ProgramTest {
protected:
    QTextBrowser& page()
    {
        auto* page = user.screen().findChild<QTextBrowser*>();
        EXPECT_NE(page, nullptr);
        return *page;
    }
};

TEST_F(Portal, NamesTheUserAndOpensARecentCompanyWhateverItsFolder)
{
    ASSERT_TRUE(fixeModePortail(true));
    const QString folder = productPath("A&B M=5");
    const QString path = folder + "/AILLEURS.RVB";
    ASSERT_TRUE(QDir().mkpath(folder));
    user.command("Fermer la société");
    ASSERT_TRUE(QFile::copy(sampleCompanyPath(), path));
    user.run([&] { window().root.ROOTUNIT_OuvreSociete(path); });
    ASSERT_EQ(GSOC_CheminBase(), path);
    user.command("Fermer la société");

    EXPECT_TRUE(user.waitFor([&] { return user.screenNumber() == EcranPortail; }));
    EXPECT_THAT(page().toPlainText(), Says("Bonjour"));
    EXPECT_THAT(page().toPlainText(), Says("A&B M=5"));
    emit page().anchorClicked(QUrl("?M=1031"));
    EXPECT_TRUE(user.waitFor([&] { return GSOC_CheminBase() == path; }));
}

} // namespace
} // namespace ravo::test
