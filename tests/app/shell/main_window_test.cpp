// The main window itself: its windows, its help, its preferences, quitting.
#include "app/shell/commands/main_menu.h"
#include "app/shell/tools/guide_search.h"
#include "app/shell/tools/help_window.h"
#include "core/forms/user_settings.h"
#include "core/platform/paths.h"
#include "core/session/commands.h"
#include "support/program/program_fixture.h"
#include "toolkit/screens/bars/menu_catalogue.h"
#include "toolkit/screens/bars/navigation_bar.h"

#include <QLineEdit>
#include <QMenu>
#include <QMenuBar>
#include <QTest>
#include <QTextBlock>
#include <QTextBrowser>

namespace ravo::test {
namespace {

using MainWindowTest = ProgramTest;

TEST_F(MainWindowTest, PreferencesKeepAShortDelayOutAndCreateTheWorkFolder)
{
    user.command("Préférences");
    user.fill("Délai", "4");
    user.fill("Haut", "254");
    user.fill("Répertoire de travail", productPath("TRAVAIL"));
    user.click("Contrôle du N° SIRET");
    user.click("OK");
    user.click("OK");

    EXPECT_EQ(interfaceSettings().DelayReaffichageListe, 5000);
    EXPECT_EQ(interfaceSettings().AjustementTop, 1440);
    EXPECT_EQ(interfaceSettings().ControleSIRET, 0);
    EXPECT_EQ(interfaceSettings().RepertoireTravail, productPath("TRAVAIL/"));
    EXPECT_TRUE(QDir(productPath("TRAVAIL")).exists());
}

TEST_F(MainWindowTest, QuittingAsksFirst)
{
    user.command("Quitter");
    user.click("Annuler");
    EXPECT_TRUE(window().isVisible());
    user.command("Quitter");
    user.click("Quitter");
    EXPECT_FALSE(window().isVisible());
}

TEST_F(MainWindowTest, TheColumnsOfTheListInFrontAreChosenFromTheMenu)
{
    user.command("Liste des salariés");
    user.command("Colonnes de la liste");
    EXPECT_EQ(user.screenNumber(), 1601);
    user.press(Qt::Key_Escape);
    user.press(Qt::Key_Escape);
    user.command("Carnets d'adresses"); // its columns cannot be chosen
    user.command("Colonnes de la liste");
    EXPECT_EQ(user.beeps(), 1);
}

TEST_F(MainWindowTest, AWindowThatAnotherHidesIsFoundInTheViewMenu)
{
    user.command("Liste des salariés");
    const QPointer first = &user.screen();
    user.command("Saisie des bulletins");
    ASSERT_NE(&user.screen(), first);

    constexpr int closeAll = 188;
    QMenu* view = window().menu().menuOf(closeAll);
    emit view->aboutToShow();
    const QList<QAction*> rows = view->actions().last(2);
    EXPECT_TRUE(rows[1]->isChecked());
    user.run([&] { rows[0]->trigger(); });
    EXPECT_EQ(&user.screen(), first);
}

TEST_F(MainWindowTest, OnlyAWindowThatTheUserMovedOpensWhereItWas)
{
    user.command("Services");
    const auto open = [this] {
        user.press(Qt::Key_Return);
        return user.screen().parentWidget();
    };
    const QRect centred = open()->geometry();
    user.press(Qt::Key_Escape);
    window().resize(window().size() + QSize(200, 100));
    QWidget* again = open();
    EXPECT_EQ(again->geometry(), centred.translated(100, 50));
    again->move(5, 6);
    user.press(Qt::Key_Escape);
    EXPECT_EQ(open()->pos(), QPoint(5, 6));
}

TEST_F(MainWindowTest, TheBarIsTheRoadOfTheMonth)
{
    QStringList road;
    for (const NavigationItem& item : window().navigation().groups().at(0).items)
        road << item.name;
    EXPECT_EQ(road.join(", "), "Salariés, Saisie des bulletins, Acomptes, Calculer les bulletins, "
                               "Éditer les bulletins, Payer les salaires, Clôturer le mois, "
                               "Passer en comptabilité, Déclarer aux caisses, Ouvrir le mois");
}

TEST_F(MainWindowTest, HelpShowsTheChapterOfTheScreen)
{
    const auto chapter = [this] {
        user.press(Qt::Key_F1);
        auto* help = user.frame().findChild<QTextBrowser*>();
        if (QWidget* modal = QApplication::activeModalWidget(); !help && modal)
            help = modal->findChild<QTextBrowser*>();
        if (!help)
            return QString();
        const QString text = help->toPlainText();
        delete help->window(); // which would have the next key
        user.frame().activateWindow();
        return text;
    };
    EXPECT_THAT(chapter(), Says("Chaque mois, les étapes sont les mêmes"));
    // Several lists of employees are one screen.
    for (const auto& [command, title] :
         {std::pair{"Absences", "Du planning au bulletin : le temps de travail"},
          {"Saisie des bulletins", "La paie d'un mois"},
          {"Virements", "Payer les salaires et les acomptes"}}) {
        user.command(command);
        EXPECT_THAT(chapter(), Says(title)) << command;
    }
}

TEST_F(MainWindowTest, HelpFindsAWordAndFollowsALinkToItsParagraph)
{
    user.press(Qt::Key_F1);
    auto* help = window().findChild<QTextBrowser*>();
    ASSERT_TRUE(help);
    auto* words = help->window()->findChild<QLineEdit*>();
    ASSERT_TRUE(words);
    const auto find = [&](const QString& typed) {
        words->setText(typed);
        QTest::keyClick(words, Qt::Key_Return);
        return help->toPlainText();
    };
    EXPECT_THAT(find("astreintes"), Says("Une astreinte : dupliquez"));
    EXPECT_THAT(find("mutuelle dispense"), Says("La mutuelle : "));
    EXPECT_THAT(find("accompte"), Says("Un acompte se saisit"));
    EXPECT_THAT(find("embaucher"), Says("la Date d'embauche")); // of the list that follows
    EXPECT_THAT(find("solde de tout compte"), Says("Dossier › Documents administratifs"));
    EXPECT_THAT(find("xylophone"), Says("Le guide n'a pas ce mot"));
    help->setSource(QUrl("plan.md#les-cas-du-mois/une-saisie-sur-salaire"));
    EXPECT_THAT(help->cursorForPosition(QPoint(help->width() / 2, 1)).block().text(),
                Says("Une saisie sur salaire"));
}

TEST_F(MainWindowTest, TheGuidesFirstAnswerIsWhatWasMeant)
{
    constexpr std::pair<const char*, const char*> answers[] = {
        {"congés", "- **Les congés**"},
        {"13 ème mois", "- **Une prime**"},
        {"licencié", "- **L'indemnité d'un départ**"},
        {"salarié en retard", "- **Une absence**"},
        {"travaille le dimanche", "- **Les dimanches"},
        {"primes de froid et de salissure", "- **Une prime sous son propre nom**"},
        {"je ne trouve pas le taux d'impot", "- **Le taux d'impôt**"},
    };
    for (const auto& [typed, answer] : answers)
        EXPECT_TRUE(paragraphsAbout(typed, guideFile()).split("\n\n").value(2).startsWith(answer))
            << typed;
}

TEST_F(MainWindowTest, EachWordOfTheGuidesListFindsItsParagraphFirst)
{
    QFile list(QFileInfo(guideFile()).path() + "/guide/mots.md");
    ASSERT_TRUE(list.open(QIODevice::ReadOnly));
    const QRegularExpression row("^\\| (.+) \\| \\[(.+)\\]\\(.+\\) \\|$",
                                 QRegularExpression::MultilineOption);
    const QRegularExpression marks("^(- |\\d\\. |### \\[)");
    int words = 0;
    for (const auto& found : row.globalMatch(QString::fromUtf8(list.readAll()))) {
        for (const QString& word : found.captured(1).split(", ")) {
            ++words;
            // The title, the first section and its first paragraph
            const QStringList parts = paragraphsAbout(word, guideFile()).split("\n\n");
            EXPECT_TRUE(std::ranges::any_of(
                parts.mid(1, 2),
                [&](QString part) {
                    return placeName(part.remove(marks)).startsWith(placeName(found.captured(2)));
                }))
                << word.toStdString() << ": " << parts.value(2).toStdString();
        }
    }
    EXPECT_GT(words, 100);
}

void expectDistinctHotKeys(const QList<QAction*>& rows)
{
    std::map<QChar, QString> taken;
    for (const QAction* row : rows) {
        if (const qsizetype at = row->text().indexOf('&'); at >= 0) {
            const auto [first, isNew] = taken.emplace(row->text()[at + 1].toUpper(), row->text());
            EXPECT_TRUE(isNew) << row->text().toStdString() << " and "
                               << first->second.toStdString();
        }
        if (row->menu())
            expectDistinctHotKeys(row->menu()->actions());
    }
}

TEST_F(MainWindowTest, EveryFunctionIsListedWithNoCompanyOpen)
{
    user.command("Fermer la société");
    user.command("Toutes les fonctions");
    EXPECT_THAT(user.rows(), testing::Contains(Says("Fichier")));
}

TEST_F(MainWindowTest, NoTwoRowsOfAMenuShareAHotKey)
{
    expectDistinctHotKeys(window().menuBar()->actions());
}

TEST_F(MainWindowTest, EveryRowOfTheMenusHasItsCommand)
{
    constexpr int widgets = 520; // only where a portal is set up
    const ListeMenus all = menusOfScreen(0).value();
    for (const int menu : all.menus) {
        for (const LigneMenu& row : commandRows(menu))
            EXPECT_TRUE(findCommand(row.command.number) || row.command.number == widgets)
                << row.label.toStdString();
    }
}

TEST_F(MainWindowTest, TheBarFitsASmallScreenWithTheMenusOfTheEmployeeList)
{
    user.run([] { runCommand(117); });
    EXPECT_LE(window().menuBar()->sizeHint().width(), 1366);
    expectDistinctHotKeys(window().menuBar()->actions());
}

} // namespace
} // namespace ravo::test
