// Prints every report of the main menu from its screen, with the choices that it proposes.
#include "app/shell/commands/main_menu.h"
#include "core/session/commands.h"
#include "february_fixture.h"
#include "support/core/little_room.h"
#include "support/program/level_withheld.h"
#include "toolkit/preview/spool_renderer.h"

#include <QAction>

namespace ravo::test {
namespace {

// They leave the company or the program.
const std::set<int> leaving = {0, 1, 26, 28, 72};

class EveryReport : public FebruaryScenario {
protected:
    // Empty for a command that is no report, or has nothing to print.
    QString pagesOf(int commande)
    {
        QAction* row = window().menu().action(commande);
        if (!row || !row->isVisible() || !row->isEnabled() || leaving.contains(commande))
            return {};
        constexpr int deepest = 12;
        const PrintedPdf pdf;
        user.run([row] { row->trigger(); });
        if (const int options = user.screenNumber(); options != 0 && user.shows("Imprimer")) {
            user.click("Imprimer");
            user.waitFor([&] { return !pdf.path().isEmpty() || user.screenNumber() != options; },
                         3000);
        }
        for (int depth = 0; depth < deepest && user.screenNumber() != 0; ++depth)
            user.press(Qt::Key_Escape);
        EXPECT_EQ(user.screenNumber(), 0) << commande;
        user.takeErrors();
        return pdf.path().isEmpty() ? QString() : pdf.text();
    }
};

TEST_F(EveryReport, LeavesOutWhoeverIsAboveTheUsersLevel)
{
    constexpr int hisLevel = 5;
    const QString name = "HAMON"; // ill in January, so that he is in the reports on absences too
    calculateFebruary();
    std::vector<int> namingHim;
    for (const int commande : registeredCommands()) {
        if (pagesOf(commande).contains(name))
            namingHim.push_back(commande);
    }
    EXPECT_GT(namingHim.size(), 20);

    putAtLevel(hisLevel, "0010");
    const LevelWithheld level(hisLevel);
    constexpr int auxiliaryAccounts = 181; // a list of accounts, whoever they belong to
    for (const int commande : namingHim) {
        if (commande == auxiliaryAccounts)
            continue;
        const QString pages = pagesOf(commande);
        EXPECT_FALSE(pages.contains(name)) << commande;
    }
}

// Alone in his category, an employee could be read from its totals.
TEST_F(EveryReport, StatisticsLeaveOutWhoeverIsAboveTheUsersLevel)
{
    constexpr int statistics = 185;
    constexpr int hisLevel = 5;
    putAtLevel(hisLevel, "0010");
    EXPECT_THAT(pagesOf(statistics), Holds("Hommes 2 9 11"));
    const LevelWithheld level(hisLevel);
    EXPECT_THAT(pagesOf(statistics),
                ::testing::AllOf(Holds("Hommes 2 8 10"), Holds("Laissés de côté")));
}

// Each print goes to a PDF, over a good one and with no room left.
TEST_F(EveryReport, LeavesTheEarlierFileAndSaysSoOnAFullDisk)
{
    const QByteArray good = "the file of last month";
    calculateFebruary();
    const PrintedPdf dialogs;
    int delivered = 0;
    printHooks().deliver = [&delivered](SpooledDocument document) {
        ++delivered;
        const LittleRoom disk(1000);
        TRealPrint renderer(std::move(document));
        return renderer.PrepareImpression() && renderer.EcritPDF("good.pdf") ? Livraison::Pdf
                                                                             : Livraison::Rien;
    };
    writeFile("good.pdf", good);
    for (const int commande : registeredCommands()) {
        QAction* row = window().menu().action(commande);
        if (!row || !row->isVisible() || !row->isEnabled() || leaving.contains(commande))
            continue;
        SCOPED_TRACE(row->text().toStdString());
        const int before = delivered;
        user.run([row] { row->trigger(); });
        if (const int options = user.screenNumber(); options != 0 && user.shows("Imprimer")) {
            user.click("Imprimer");
            user.waitFor([&] { return delivered > before || user.screenNumber() != options; },
                         3000);
            EXPECT_TRUE(delivered == before || !user.takeErrors().isEmpty());
        }
        for (int depth = 0; depth < 12 && user.screenNumber() != 0; ++depth)
            user.press(Qt::Key_Escape);
        user.takeErrors();
        EXPECT_EQ(contentOf("good.pdf"), good);
    }
    EXPECT_GT(delivered, 20);
}

} // namespace
} // namespace ravo::test
