#include "core/forms/screen_reader.h"
#include "core/forms/user_settings.h"
#include "core/runtime/text_sources.h"
#include "support/ui/scenario.h"
#include "toolkit/screens/bars/explorer_bar.h"
#include "toolkit/screens/bars/menu_catalogue.h"
#include "toolkit/screens/bars/navigation_bar.h"
#include "toolkit/screens/bars/screen_bars.h"
#include "toolkit/screens/bars/status_bar.h"
#include "toolkit/screens/bars/toolbar.h"
#include "toolkit/screens/bars/workspace_icon.h"
#include "toolkit/windows/command_states.h"
#include "toolkit/windows/frame.h"

#include <QApplication>
#include <QComboBox>
#include <QInputDialog>
#include <QLineEdit>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QMenu>
#include <QMenuBar>
#include <QTableView>
#include <QTest>

namespace ravo::test {
namespace {

QAction* actionNamed(const QList<QAction*>& actions, const QString& text)
{
    const auto found = std::ranges::find(actions, text, [](QAction* action) {
        return action->text().section('\t', 0, 0).remove('&');
    });
    return found == actions.end() ? nullptr : *found;
}

class Bars : public ::testing::Test {
protected:
    ~Bars() override { installProgramTexts(original); }

    void addTexts(const QByteArray& source)
    {
        writeFile("texts/menus.txt", source);
        KeyedTexts texts = readTextSources("texts");
        texts.insert(original.begin(), original.end());
        installProgramTexts(texts);
    }

    const KeyedTexts original = programTexts();
    Scenario user;
};

TEST_F(Bars, GreyingACommandGreysItsRowItsButtonAndItsKey)
{
    user.defineScreen(9001, R"(<Ecran Title="Essai" ToolbarName="fiche" StatusbarName="principale">
        <Champ Label="Nom" CodeFile="200" CodeChamp="1"/></Ecran>)");
    QString name;
    int saves = 0;
    const auto contexte = std::make_shared<ContexteEcran>();
    contexte->bind(200, 1, name);
    contexte->onRequest(1, [&](ScreenCall& call) {
        saves += call.request == 1;
        MENU_ActiveCommande(saves < 3, 1);
        return ScreenAnswer::Stay;
    });
    user.open(9001, contexte);
    QAction* row = actionNamed(menusOf(user.screen()).at(0)->actions(), "Enregistrer");
    ASSERT_TRUE(row);

    user.command("Enregistrer");
    user.click("Enregistrer");
    user.press(Qt::Key_S, Qt::ControlModifier);
    EXPECT_EQ(saves, 3);

    EXPECT_FALSE(row->isEnabled());
    EXPECT_FALSE(toolbarOf(user.screen())->widgetForAction(row)->isEnabled());
    user.press(Qt::Key_S, Qt::ControlModifier);
    EXPECT_EQ(saves, 3);

    statusBarOf(user.screen())->setText(2, "Prêt");
    EXPECT_EQ(statusBarOf(user.screen())->text(2), "Prêt");
}

TEST_F(Bars, TheMenusOfAScreenAndOfTheMainWindowHaveDifferentAccessKeys)
{
    for (const int screen : screenFiles().uniqueKeys()) {
        std::vector<int> menus = barDefinition(readScreen(screen).entete.ToolbarName).menus;
        std::ranges::copy(menusOfScreen(0).value().menus, std::back_inserter(menus));
        std::set<QKeySequence> keys;
        for (const int menu : menus) {
            const QString title = menuDefinition(menu).title;
            EXPECT_TRUE(keys.insert(QKeySequence::mnemonic(title)).second)
                << qPrintable(title) << " in screen " << screen;
        }
    }
}

TEST_F(Bars, TheCombosAndTheEditOfAToolbarSendTheirCommands)
{
    addTexts("D9001 = ^Vue;\n  - ^Tous;M30;S;\n  - ^Présents;M31;S;\n  - ^Chercher;M32;\n"
             "S9001 = Période;M40;\n  - Mois\n  - Année\n");
    std::vector<int> sent;
    QAction actions[3];
    TToolbar toolbar(
        {.menus = {9001},
         .tools = {{EntreeOutil::MenuCombo, 9001},
                   {EntreeOutil::CodeCombo, 9001},
                   {EntreeOutil::Edit, 32}}},
        [&](const LigneMenu& row) { return &actions[row.command.number - 30]; },
        [&](Command command) { sent.push_back(command.number); });
    QObject::connect(&actions[1], &QAction::triggered, [&] { sent.push_back(31); });

    actions[0].setVisible(false);
    const QList<QComboBox*> combos = toolbar.findChildren<QComboBox*>();
    emit combos.at(0)->activated(0);
    emit combos.at(1)->activated(1);
    QTest::keyClick(toolbar.findChild<QLineEdit*>(), 'a');
    EXPECT_THAT(sent, testing::ElementsAre(31, 40 + 256, 32));
    EXPECT_EQ(toolbar.TexteSaisi(32), "a");
}

TEST_F(Bars, AMenuIsReadFromItsRecordsAndASubMenuThatLeadsBackEnds)
{
    addTexts("D9001 = ^Essai;\n  - ^Ouvrir#Ctrl+O;M5;S;K;\n  - ;\n  - Suite;L9002;\n"
             "D9002 = Suite;\n  - Retour;L9001;\n  - ^Dernier;M6;D;\n");

    const std::vector<LigneMenu> rows = commandRows(9001);

    ASSERT_EQ(rows.size(), 2U);
    EXPECT_EQ(rows[0].label, "&Ouvrir");
    EXPECT_EQ(rows[0].keySequence(), QKeySequence(Qt::CTRL | Qt::Key_O));
    EXPECT_TRUE(rows[0].checked && !rows[0].greyed && rows[1].greyed);
    EXPECT_EQ(rows[0].command, (Command{Command::Screen, 5}));
    EXPECT_EQ(rows[1].command, (Command{Command::Field, 6}));
}

TEST_F(Bars, ASubMenuShowsWhileOneOfItsRowsDoes)
{
    addTexts("D9001 = ^Essai;\n  - Suite;L9002;\nD9002 = Suite;\n  - ^Un;M5;S;\n  - ;\n  - "
             "^Deux;M6;S;\n");
    std::vector<QAction*> rows;
    QMenu menu;
    fillMenu(menu, 9001, [&](const LigneMenu& row) {
        return rows.emplace_back(new QAction(row.label, &menu));
    });
    ASSERT_EQ(rows.size(), 2U);
    const QAction* subMenu = menu.actions().value(0);
    rows[0]->setVisible(false);
    EXPECT_TRUE(subMenu->isVisible());
    rows[1]->setVisible(false);
    EXPECT_FALSE(subMenu->isVisible());
    rows[0]->setVisible(true);
    EXPECT_TRUE(subMenu->isVisible());
}

TEST_F(Bars, AScreenPutsACommandInTheMenuBarAndAnIconOnTheWorkspace)
{
    addTexts(
        "MAS901 = M9001;9002;\nIT901 = document-edit;7;\nD9001 = ^Calcul;\n  - ^Calculer;M5;S;\n"
        "D9002 = S^uite;\n  - ^Trier;M6;S;\n  - ^Grouper;M8;S;\n");
    user.defineScreen(901, R"(<Ecran Title="Essai"><Liste W="200"><Colonne Label="Nom"/></Liste>
        </Ecran>)");
    auto& workspace = *user.frame().findChild<QMdiArea*>();
    mergeScreenMenus(user.frame(), workspace);
    std::vector<int> sent;
    const auto contexte = std::make_shared<ContexteEcran>();
    contexte->onRequest(1, [&](ScreenCall& call) {
        sent.push_back(call.request);
        return ScreenAnswer::Stay;
    });
    user.open(901, contexte, {.workspace = true});

    const QList<QAction*> bar = user.frame().menuBar()->actions();
    ASSERT_TRUE(actionNamed(bar, "Calculer") && actionNamed(bar, "Suite"));
    user.run([&] { actionNamed(bar, "Calculer")->trigger(); });
    auto* picture = workspace.viewport()->findChild<TQNImageICON*>();
    ASSERT_TRUE(picture);
    user.run([&] { QTest::mouseDClick(picture, Qt::LeftButton); });
    EXPECT_THAT(sent, testing::ElementsAre(5, 7));

    // The right click of a list that has no row of its own offers the first menu.
    auto* rows = user.screen().findChild<QTableView*>()->viewport();
    user.run([&] {
        QContextMenuEvent click(QContextMenuEvent::Mouse, {5, 5}, rows->mapToGlobal(QPoint(5, 5)));
        QApplication::sendEvent(rows, &click);
    });
    auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
    ASSERT_TRUE(menu);
    EXPECT_TRUE(actionNamed(menu->actions(), "Calculer"));
    menu->close();

    // What is out of sight gets no command, but can be closed.
    workspace.currentSubWindow()->showMinimized();
    user.run([&] { actionNamed(bar, "Calculer")->trigger(); });
    user.run([&] { user.screen().requestClose(); });
    EXPECT_THAT(sent, testing::ElementsAre(5, 7, 2));
}

TEST_F(Bars, TheExplorerBarTurnsPagesUnlessItsOwnerRefuses)
{
    addTexts("GEB901 = 901;\nGE901 = Fiche;\n  - Identité;M1;E1;\n  - Banque;M2;E2;\n"
             "  - Secret;M3;E3;\n");
    user.defineScreen(9001, R"(<Ecran Title="Essai"><Colonnes>
        <Champ TypeChamp="explorateur" Numero="901" CodeFile="200" CodeChamp="1"/>
        <Pages CodeFile="200" CodeChamp="1">
          <Page Valeur="1"><Champ Label="Nom" CodeFile="200" CodeChamp="2"/></Page>
          <Page Valeur="2"><Champ Label="IBAN" CodeFile="200" CodeChamp="2"/></Page>
        </Pages></Colonnes></Ecran>)");
    int page = 1;
    QString text;
    const auto contexte = std::make_shared<ContexteEcran>();
    contexte->bind(200, 1, page);
    contexte->bind(200, 2, text);
    user.open(9001, contexte);
    auto* bar = user.screen().find<TQNExplorerBar>();
    bar->ActiveLien = [](const LienExplorateur& link) { return link.command != 3; };
    EXPECT_TRUE(user.shows("Nom"));

    user.run([&] { bar->select(2); });
    EXPECT_TRUE(user.shows("IBAN") && !user.shows("Nom"));
    user.run([&] { bar->select(3); });
    EXPECT_EQ(bar->selectedCommand(), 2);
    EXPECT_EQ(page, 2);
}

TEST_F(Bars, TheNavigationBarKeepsTheUsersChangesOverARestart)
{
    const NavigationItem added{"Rubriques", "view-list-details", 11900, {}};
    const TQNOutLookBar::Services services{
        [] {
            return NavigationGroups{{"Paie", false, {{"Salariés", {}, 11700, {}}}}};
        },
        [&] { return added; }, [](int) { return true; }, [](int) {}};
    LitConfiguration("user.ini", "user.rsc");
    {
        TQNOutLookBar bar(services, &user.frame());
        bar.Charge();
        QMenu menu;
        bar.fillGroupMenu(menu, 0);
        user.run([&] { actionNamed(menu.actions(), "Ajouter une fonction…")->trigger(); });

        user.run([&] { actionNamed(menu.actions(), "Renommer un groupe")->trigger(); });
        const auto answer = [&](const QString& name) {
            auto* prompt = qobject_cast<QInputDialog*>(QApplication::activeModalWidget());
            ASSERT_TRUE(prompt);
            prompt->setTextValue(name);
            user.run([=] { prompt->accept(); });
        };
        answer("Mon mois");
        bar.Affiche(false);
    }
    EcritConfiguration();
    LitConfiguration("user.ini", "user.rsc");

    TQNOutLookBar bar(services, &user.frame());
    bar.Charge();
    ASSERT_EQ(bar.groups().size(), 1U);
    EXPECT_EQ(bar.groups()[0].name, "Mon mois");
    EXPECT_EQ(bar.groups()[0].items.back(), added);
    EXPECT_TRUE(bar.isHidden());
    EXPECT_FALSE(isValidNavigationName("Paie;mois"));
}

} // namespace
} // namespace ravo::test
