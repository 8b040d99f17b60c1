// Whatever writes a file for the user, from the main menu, with a disk that is full: he is told,
// and the good file that was there is whole.
#include "app/shell/commands/main_menu.h"
#include "core/session/commands.h"
#include "february_fixture.h"
#include "support/core/little_room.h"
#include "support/ui/opened_addresses.h"

#include <QAction>
#include <QRadioButton>
#include <QRegularExpression>

namespace ravo::test {
namespace {

using ::testing::ContainsRegex;

// They leave the company or the program; each account of the last one wants a file of its own.
const std::set<int> leaving = {0, 1, 26, 28, 72, 135};
const QString toAFile = "Exporter dans un fichier";

volatile int refusedWrites = 0;

class FullDisk : public FebruaryScenario {
protected:
    // The words of the front screen that write something.
    QStringList writers() const
    {
        static const QRegularExpression writes(
            "^(Imprimer|Exporter|Générer|Enregistrer|Lancer|Créer l|Transmettre|Préparer|Éditer)");
        QStringList labels;
        const auto note = [&](QString text, bool usable) {
            text = text.section('\t', 0, 0).remove('&').remove("…").trimmed();
            if (usable && writes.match(text).hasMatch() && !labels.contains(text))
                labels << text;
        };
        for (const auto* button : user.screen().findChildren<QAbstractButton*>())
            note(button->text(), button->isVisible() && button->isEnabled() &&
                                     !qobject_cast<const QRadioButton*>(button));
        for (const auto* action : user.screen().findChildren<QAction*>())
            note(action->text(), action->isVisible() && action->isEnabled() && !action->menu());
        return labels;
    }

    void leaveScreens()
    {
        for (int depth = 0; depth < 12 && user.screenNumber() != 0; ++depth)
            user.press(Qt::Key_Escape);
        user.takeErrors();
        seen_ = user.messages().size();
    }

    void act(const QString& label)
    {
        if (user.shows(toAFile))
            user.click(toAFile);
        user.shows(label) ? user.click(label) : user.command(label);
    }

    // Answers the screens on the way, the last one in front.
    std::vector<int> reach(QAction* row, const QStringList& way)
    {
        user.run([row] { row->trigger(); });
        std::vector<int> screens{user.screenNumber()};
        for (const QString& label : way) {
            act(label);
            screens.push_back(user.screenNumber());
        }
        return screens;
    }

    // What is behind the last word of the way, first with room: that leaves the good file.
    void tryWriter(QAction* row, QStringList way)
    {
        constexpr int deepest = 3;
        const QString writer = way.takeLast();
        const std::vector<int> screens = reach(row, way);
        if (!tried_.emplace(screens.back(), writer).second)
            return leaveScreens();
        QFile::remove(file_);
        act(writer);
        const int next = user.screenNumber();
        const bool deeper = next != 0 && std::ranges::count(screens, next) == 0 &&
                            user.messages().size() == seen_ && way.size() < deepest - 1;
        const QStringList behind = deeper ? writers() : QStringList();
        leaveScreens();
        for (const QString& label : behind)
            tryWriter(row, way + QStringList{writer, label});
        if (!deeper)
            expectTold(row, way, writer);
    }

    void expectTold(QAction* row, const QStringList& way, const QString& writer)
    {
        const QByteArray good = contentOf(file_);
        reach(row, way);
        refusedWrites = 0;
        {
            const LittleRoom disk(1000, [](int) { refusedWrites = refusedWrites + 1; });
            act(writer);
        }
        if (refusedWrites != 0) {
            ++refused_;
            exported_ += !good.isEmpty();
            const QString said = user.takeErrors().join(' ') + ' ' + user.boxText();
            EXPECT_THAT(said.toStdString(), ContainsRegex("disque|illisibles"));
            EXPECT_EQ(contentOf(file_), good);
        }
        leaveScreens();
    }

    const QString file_ = "choisi.txt";
    std::size_t seen_ = 0;
    std::set<std::pair<int, QString>> tried_;
    int refused_ = 0;
    int exported_ = 0;
};

TEST_F(FullDisk, IsToldAndLeavesTheGoodFile)
{
    calculateFebruary();
    const PrintedPdf dialogs;
    const OpenedAddresses desktop;
    user.file = file_;
    for (const int commande : registeredCommands()) {
        QAction* row = window().menu().action(commande);
        if (!row || !row->isVisible() || !row->isEnabled() || leaving.contains(commande))
            continue;
        reach(row, {});
        const QStringList labels = user.screenNumber() == 0 ? QStringList() : writers();
        leaveScreens();
        for (const QString& label : labels) {
            SCOPED_TRACE((row->text() + " > " + label).toStdString());
            try {
                tryWriter(row, {label});
            } catch (const std::exception& error) {
                ADD_FAILURE() << error.what();
                leaveScreens();
            }
        }
    }
    EXPECT_GT(refused_, 50);
    EXPECT_GT(exported_, 15);
}

} // namespace
} // namespace ravo::test
