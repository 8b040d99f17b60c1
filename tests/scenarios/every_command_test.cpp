// Sends every command of the main menu on the sample company, and leaves what opens by Esc.
#include "app/shell/commands/main_menu.h"
#include "core/database/company/bases.h"
#include "core/database/database.h"
#include "core/datamodel/company/company.h"
#include "core/runtime/program.h"
#include "core/session/commands.h"
#include "core/session/function_list.h"
#include "core/session/rights.h"
#include "core/session/rights_files.h"
#include "core/session/run_mode.h"
#include "core/session/users.h"
#include "february_fixture.h"
#include "toolkit/screens/lists/list_context.h"
#include "toolkit/screens/screen_audit.h"
#include "toolkit/windows/command_states.h"

#include <QAbstractButton>
#include <QAction>
#include <QApplication>
#include <QLineEdit>
#include <QTreeView>

namespace ravo::test {
namespace {

// They end the program, or start another one.
const std::set<int> leaving = {0, 1, 26};

class EveryCommand : public FebruaryScenario {
protected:
    void sendEach();
    void lookAtTheRightsOf(const QString& name);
    void goRound(const RightsTable& rights, std::map<std::string, std::size_t> (*contents)());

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

    // The commands of the screen's menus and tools, and its buttons; their names with them.
    std::vector<std::function<void()>> offeredBy(TMyMDIChild& screen)
    {
        std::vector<std::function<void()>> all;
        offeredNames.clear();
        const auto add = [&](auto* each, QString text, auto press) {
            text = text.section('\t', 0, 0).remove('&').remove(u'…');
            if (!each->isVisible() || !each->isEnabled() || text.isEmpty() ||
                offeredNames.contains(text))
                return;
            offeredNames << text;
            all.push_back([each, press] { press(each); });
        };
        for (QAction* action : screen.findChildren<QAction*>()) {
            if (!action->menu())
                add(action, action->text(), [](QAction* a) { a->trigger(); });
        }
        for (QAbstractButton* button : screen.findChildren<QAbstractButton*>())
            add(button, button->text(), [](QAbstractButton* b) { b->click(); });
        return all;
    }

    std::size_t messagesSeen = 0;
    QStringList offeredNames;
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

constexpr int hiddenLevel = 5;
const QString hidden = "0010";

// Everything, but for the employees of that level.
RightsTable rightToTheOthers()
{
    RightsTable rights;
    for (const Fonction& function : functionList())
        rights.set(function.number(),
                   function.hasDetailedRights() ? allRights & ~(1 << hiddenLevel) : allRights);
    return rights;
}

// He opens and prints every list, but for those employees, and has no other right.
RightsTable rightToLookOnly()
{
    constexpr int openCompany = 24600;
    RightsTable rights;
    for (const Fonction& function : functionList()) {
        const QString label = function.label();
        const bool looks =
            function.marker('S') == "I" || label == "Consulter" || label == "Imprimer";
        const std::uint16_t levels =
            function.hasDetailedRights() ? allRights & ~(1 << hiddenLevel) : allRights;
        rights.set(function.number(),
                   looks || function.number() == openCompany ? levels : noRights);
    }
    return rights;
}

// A digest of each file's records.
std::map<std::string, std::size_t> contentOfCompany()
{
    std::map<std::string, std::size_t> digests;
    for (const TableDescription* table : databaseOf()->dictionary().tables) {
        const RecordFile file;
        if (!opened(SOUVRIRSTRUCTURE(file, table->structure, *databaseOf())))
            continue;
        std::size_t& digest = digests[std::string(table->name)];
        for (Status read = SPREMIERE(file, 0); hasRecord(read); read = SAVANCER(file, 0))
            digest = qHashBits(file.buffer().data(), file.buffer().size(), digest + 1);
    }
    return digests;
}

// The same of the records that are the hidden employee's.
std::map<std::string, std::size_t> contentOfHidden()
{
    const int numero = OnFile(hidden).salarie->SA_No_Salarie;
    std::map<std::string, std::size_t> digests;
    for (const TableDescription* table : databaseOf()->dictionary().tables) {
        const FieldDescription* matricule = nullptr;
        const FieldDescription* number = nullptr;
        for (const FieldDescription& field : table->fields) {
            if (field.name == "SA_Matricule")
                matricule = &field;
            else if (field.name == "SA_No_Salarie")
                number = &field;
        }
        const RecordFile file;
        if ((!matricule && !number) ||
            !opened(SOUVRIRSTRUCTURE(file, table->structure, *databaseOf())))
            continue;
        std::size_t& digest = digests[std::string(table->name)];
        for (Status read = SPREMIERE(file, 0); hasRecord(read); read = SAVANCER(file, 0)) {
            const bool his = matricule
                                 ? fieldValue(file.buffer(), *matricule).text().trimmed() == hidden
                                 : fieldValue(file.buffer(), *number).integer() == numero;
            if (his)
                digest = qHashBits(file.buffer().data(), file.buffer().size(), digest + 1);
        }
    }
    return digests;
}

// The amounts of his pay, as they are shown but for the blanks.
QSet<QString> payOf(const QString& matricule)
{
    OnFile employee(matricule);
    QSet<QString> amounts;
    for (const F_CUMSAL* cumul : Get_PCumulSalarie(employee).lignes<F_CUMSAL>()) {
        for (const double amount :
             {cumul->VB_.ElementCum.value(), double(cumul->VB_.ValeurCum_.Intermediaire)}) {
            if (amount > 1000)
                amounts << QString::number(amount, 'f', 2).replace('.', ',');
        }
    }
    return amounts;
}

// What the front window shows, without its blanks.
QString shownBy(QWidget& window)
{
    QString text;
    for (const QAbstractItemView* view : window.findChildren<QAbstractItemView*>()) {
        const QAbstractItemModel* model = view->isVisible() ? view->model() : nullptr;
        for (int row = 0; model && row < model->rowCount(); ++row) {
            for (int column = 0; column < model->columnCount(); ++column)
                text += model->index(row, column).data().toString() + '|';
        }
    }
    for (const QLineEdit* field : window.findChildren<QLineEdit*>())
        text += field->text() + '|';
    for (const QLabel* label : window.findChildren<QLabel*>())
        text += label->text() + '|';
    return text.removeIf([](QChar character) { return character.isSpace(); });
}

// Opens the levels of each menu in the tree of a user's rights, which are those of all that it
// holds, and leaves them as they are.
void EveryCommand::lookAtTheRightsOf(const QString& name)
{
    user.command("Liste des utilisateurs");
    user.selectRow(name);
    user.command("Droits");
    // The tree is filled again after each look.
    const auto nodeAt = [&](const std::vector<int>& path) {
        auto& tree = dynamic_cast<QTreeView&>(user.list());
        QModelIndex node;
        for (const int row : path) {
            if (node.isValid())
                tree.expand(node);
            node = tree.model()->index(row, 0, node);
        }
        if (node.isValid())
            tree.setCurrentIndex(node);
        return node;
    };
    int looked = 0;
    std::vector<int> path{0};
    while (!path.empty()) {
        QModelIndex node;
        user.run([&] { node = nodeAt(path); });
        if (!node.isValid()) {
            path.pop_back();
            if (!path.empty()) {
                user.run([&] { dynamic_cast<QTreeView&>(user.list()).collapse(nodeAt(path)); });
                ++path.back();
            }
            continue;
        }
        if (user.enabled("Niveaux")) {
            user.click("Niveaux");
            user.click("OK");
            ++looked;
        }
        if (path.size() < 2)
            path.push_back(0);
        else
            ++path.back();
    }
    EXPECT_GT(looked, 30);
    user.click("Enregistrer");
    user.press(Qt::Key_Escape);
}

// The lists' commands and buttons are pressed one after the other, and what opens is left by Esc.
// The administrator has looked at all his rights before.
void EveryCommand::goRound(const RightsTable& rights,
                           std::map<std::string, std::size_t> (*contents)())
{
    const bool looksOnly = contents == contentOfCompany;
    calculateFebruary();
    const auto salaries = openFile<F_SAL>();
    QSet<QString> hisPay = payOf(hidden);
    for (const F_SAL& salarie : records(salaries, 1)) {
        if (salarie.SA_Matricule.text() != hidden)
            hisPay -= payOf(salarie.SA_Matricule);
    }
    ASSERT_GT(hisPay.size(), 3);
    hisPay << OnFile(hidden).fiche->FP_Secu_.Numero.text().trimmed();
    ASSERT_TRUE(found(ChercheSalarie(salaries, hidden)));
    salaries->SA_Confidentialite = hiddenLevel;
    ASSERT_TRUE(written(SMODIFIER(salaries)));
    const QSet<QString> colleague = payOf("0002");
    int othersShown = 0;
    const auto expectHidden = [&](const QString& name) {
        QWidget* box = QApplication::activeModalWidget();
        const QString shown = shownBy(box ? *box : static_cast<QWidget&>(user.screen()));
        othersShown += std::ranges::any_of(
            colleague, [&](const QString& amount) { return shown.contains(amount); });
        for (const QString& amount : hisPay) {
            EXPECT_FALSE(shown.contains(amount))
                << amount.toStdString() << " after \"" << name.toStdString() << "\" in screen "
                << user.screenNumber();
        }
    };

    ASSERT_TRUE(OPUT_CreeUtilisateur("MDU", "Marie Dupont", "") && writeRights("MDU", rights));
    const auto stored = readRights("MDU");
    lookAtTheRightsOf("Marie Dupont");
    ASSERT_TRUE(stored && readRights("MDU") == stored);
    setCurrentUserCode("MDU");
    ASSERT_TRUE(UFILED_ChargeDroitsUtilisateur("MDU"));
    const auto before = contents();
    ASSERT_GT(before.size(), 30);

    int lists = 0;
    int pressed = 0;
    int records = 0;
    const auto leave = [this](int list) {
        for (int depth = 0; depth < 8 && somethingIsOpen() &&
                            (user.screenNumber() != list || QApplication::activeModalWidget());
             ++depth)
            user.press(Qt::Key_Escape);
        user.takeErrors();
    };
    for (const int commande : registeredCommands()) {
        QAction* row = usableRow(commande);
        if (!row)
            continue;
        const auto open = [&] {
            user.run([row] { row->trigger(); });
            const int list = user.screenNumber();
            const auto* contexte =
                list == 0 ? nullptr : dynamic_cast<const ContexteListe*>(&user.screen().Contexte());
            return contexte && contexte->numeroTraitement != 0 ? list : 0;
        };
        const int list = open();
        lists += list != 0;
        if (list != 0 && !user.screen().findChildren<QAbstractItemView*>().isEmpty() &&
            !user.rows().filter("|BENALI|").isEmpty()) {
            user.selectRow("BENALI");
            expectHidden("BENALI");
            user.press(Qt::Key_Return);
            if (somethingIsOpen())
                expectHidden("BENALI");
            leave(list);
        }
        for (std::size_t rank = 0; list != 0; ++rank) {
            if (user.screenNumber() != list && open() != list)
                break;
            if (!user.screen().findChildren<QAbstractItemView*>().isEmpty() &&
                !user.rows().filter("|HAMON|").isEmpty())
                user.selectRow("HAMON");
            else if (!looksOnly)
                break; // he isn't there
            const std::vector<std::function<void()>> offered = offeredBy(user.screen());
            if (rank >= offered.size())
                break;
            const QString name = offeredNames[rank];
            user.run(offered[rank]);
            ++pressed;
            if (somethingIsOpen())
                expectHidden(name);
            if (looksOnly && name == "Modifier" && user.screenNumber() != list &&
                !QApplication::activeModalWidget()) {
                ++records;
                EXPECT_TRUE(user.screen().EnConsultation()) << "screen " << user.screenNumber();
            }
            if (user.screenNumber() == list && !QApplication::activeModalWidget())
                user.takeErrors();
            else
                leave(list);
            const auto after = contents();
            for (const auto& [file, digest] : after) {
                EXPECT_EQ(digest, before.at(file))
                    << file << " after \"" << name.toStdString() << "\" in screen " << list;
            }
            ASSERT_EQ(after, before);
        }
        leave(0);
        if (!SocieteCourante || modeExecution() != ModeExecution::Normal)
            user.run([this] { window().root.ROOTUNIT_OuvreSociete(sampleCompanyPath()); });
    }
    EXPECT_GT(lists, 50);
    EXPECT_GT(pressed, looksOnly ? 700 : 50);
    EXPECT_GT(records, looksOnly ? 30 : -1);
    EXPECT_GT(othersShown, 0) << "the search for amounts finds none";
    setCurrentUserCode(codeAdministrateur);
}

TEST_F(EveryCommand, ChangesNothingForWhoeverMayOnlyConsult)
{
    goRound(rightToLookOnly(), contentOfCompany);
}

TEST_F(EveryCommand, OpensNothingOfAnEmployeeWhoseLevelIsWithheld)
{
    goRound(rightToTheOthers(), contentOfHidden);
}

class EveryCommandOnAServer : public SqlServer, public EveryCommand {};

TEST_F(EveryCommandOnAServer, DoesTheSame)
{
    sendEach();
    EXPECT_TRUE(GSOC_ModeSQL());
}

} // namespace
} // namespace ravo::test
