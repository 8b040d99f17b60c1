// Sends every command of the main menu on the sample company, and leaves what opens by Esc.
#include "app/shell/commands/main_menu.h"
#include "core/database/company/bases.h"
#include "core/datamodel/company/company.h"
#include "core/session/commands.h"
#include "core/session/function_list.h"
#include "core/session/rights.h"
#include "core/session/run_mode.h"
#include "support/program/program_fixture.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/command_states.h"

#include <QAction>
#include <QApplication>

namespace ravo::test {
namespace {

// They end the program, or start another one.
const std::set<int> leaving = {0, 1, 26};

class EveryCommand : public ProgramTest {
protected:
    void sendEach();

    bool somethingIsOpen() const
    {
        return user.screenNumber() != 0 || QApplication::activeModalWidget();
    }

    void lookAndLeave()
    {
        constexpr int deepest = 6;
        for (int depth = 0; depth < deepest && SocieteCourante && somethingIsOpen(); ++depth) {
            if (user.screenNumber() != 0) {
                EXPECT_EQ(lookDefects(user.screen()).join("; "), "")
                    << "screen " << user.screenNumber();
            }
            if (user.messages().size() > std::exchange(messagesSeen, user.messages().size())) {
                EXPECT_NE(user.boxText().trimmed(), "") << "message " << user.messages().back();
            }
            user.press(Qt::Key_Escape);
        }
        EXPECT_EQ(user.takeErrors().join("; "), "");
    }

    // Null for a command that cannot be chosen now, or that leaves the company or the program.
    QAction* usableRow(int commande)
    {
        QAction* row = window().menu().action(commande);
        return row && row->isVisible() && row->isEnabled() && !leaving.contains(commande) ? row
                                                                                          : nullptr;
    }

    std::size_t messagesSeen = 0;
};

void EveryCommand::sendEach()
{
    int sent = 0;
    for (const int commande : registeredCommands()) {
        QAction* row = usableRow(commande);
        if (!row)
            continue;
        SCOPED_TRACE(row->text().toStdString());
        user.run([row] { row->trigger(); });
        lookAndLeave();
        if (!SocieteCourante || modeExecution() != ModeExecution::Normal)
            user.run([this] { window().root.ROOTUNIT_OuvreSociete(sampleCompanyPath()); });
        ASSERT_FALSE(somethingIsOpen()) << "screen " << user.screenNumber();
        ++sent;
    }
    EXPECT_GT(sent, 60);
}

TEST_F(EveryCommand, OpensSomethingSoundThatEscCloses)
{
    sendEach();
}

TEST_F(EveryCommand, IsSoundOrGreyedWithNoCompany)
{
    const std::set<int> opening = {72, 245, 246, 1031};
    user.command("Fermer la société");
    const int welcome = user.screenNumber();
    int sent = 0;
    for (const int commande : registeredCommands()) {
        QAction* row = usableRow(commande);
        if (!row || opening.contains(commande))
            continue;
        user.run([row] { row->trigger(); });
        for (int depth = 0; depth < 6 && user.screenNumber() != welcome; ++depth)
            user.press(Qt::Key_Escape);
        EXPECT_EQ(user.takeErrors().join("; "), "") << row->text().toStdString();
        ++sent;
    }
    EXPECT_GT(sent, 20);
}

// Each list whose "Modifier" is refused opens its rows to be seen only.
TEST_F(EveryCommand, ChangesNothingForWhoeverMayOnlyConsult)
{
    // False for a processing whose rights are not those of a list.
    const auto refuseChanges = [](int traitement) {
        const int change = traitement * 100 + 2;
        currentRights().set(change, noRights);
        return std::ranges::find(functionList(), change, &Fonction::number) != functionList().end();
    };
    int seen = 0;
    for (const int commande : registeredCommands()) {
        QAction* row = usableRow(commande);
        if (!row)
            continue;
        SCOPED_TRACE(row->text().toStdString());
        user.run([row] { row->trigger(); });
        const int list = user.screenNumber();
        const auto* contexte =
            list == 0 ? nullptr : dynamic_cast<const ContexteListe*>(&user.screen().Contexte());
        if (contexte && contexte->numeroTraitement != 0 && contexte->nbLignes() > 0 &&
            user.screen().commands().available(Commande::Modifier) &&
            refuseChanges(contexte->numeroTraitement)) {
            user.command(Command{Command::Field, Commande::Modifier});
            const auto* opened =
                user.screenNumber() == list
                    ? nullptr
                    : dynamic_cast<const ContexteStandard*>(&user.screen().Contexte());
            if (opened) {
                ++seen;
                EXPECT_TRUE(opened->readOnly()) << "screen " << user.screenNumber();
                EXPECT_TRUE(user.screen().EnConsultation()) << "screen " << user.screenNumber();
            }
        }
        for (int depth = 0; depth < 6 && somethingIsOpen(); ++depth)
            user.press(Qt::Key_Escape);
        EXPECT_EQ(user.takeErrors().join("; "), "");
        if (!SocieteCourante || modeExecution() != ModeExecution::Normal)
            user.run([this] { window().root.ROOTUNIT_OuvreSociete(sampleCompanyPath()); });
    }
    EXPECT_GT(seen, 30);
}

class EveryCommandOnAServer : public SqlServer, public EveryCommand {};

TEST_F(EveryCommandOnAServer, DoesTheSame)
{
    sendEach();
    EXPECT_TRUE(GSOC_ModeSQL());
}

} // namespace
} // namespace ravo::test
