// The home page and the widgets of an installation that has the portal.
#include "app/shell/home/portal.h"
#include "app/shell/home/widget_panel.h"
#include "core/database/company/bases.h"
#include "core/platform/paths.h"
#include "core/runtime/program.h"
#include "core/session/installation_settings.h"
#include "core/session/widgets/widget_store.h"
#include "support/program/program_fixture.h"

#include <QComboBox>
#include <QDir>
#include <QLineEdit>
#include <QPushButton>
#include <QRegularExpression>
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
    ASSERT_TRUE(setModePortail(true));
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
    user.command("Ma fiche");
    user.fill("Nom", "Zoé & fils");
    user.click("Enregistrer");
    EXPECT_THAT(page().toPlainText(), Says("Bonjour Zoé & fils"));
    emit page().anchorClicked(QUrl("?M=1031"));
    EXPECT_TRUE(user.waitFor([&] { return GSOC_CheminBase() == path; }));
}

class WidgetPanel : public SqlServer, public ProgramTest {
protected:
    WidgetPanel()
    {
        EXPECT_TRUE(setModePortail(true));
        user.run([this] {
            registerWidgets();
            installWidgets(window());
            panel().FixeConnexion();
        });
    }

    static TObjWidgetApplication& panel() { return *TObjWidgetApplication::Instance(); }

    // From the panel's button, in this order.
    void choose(const QStringList& widgets)
    {
        user.click(*panel().findChild<QPushButton*>());
        for (qsizetype rank = 0; rank < widgets.size(); ++rank) {
            user.selectRow(widgets[rank]);
            user.click("Afficher ou masquer");
            while (user.rows().indexOf(user.currentRow()) > rank)
                user.click("Monter");
        }
        user.click("OK");
    }

    QTextBrowser& page(const QString& widget)
    {
        for (auto* page : window().findChildren<QTextBrowser*>()) {
            if (page->toPlainText().contains(widget))
                return *page;
        }
        throw std::runtime_error(widget.toStdString() + " is not shown");
    }

    void click(const QString& widget, const QString& link)
    {
        QTextBrowser& shown = page(widget);
        const QTextCursor found = shown.document()->find(link);
        ASSERT_FALSE(found.isNull()) << link.toStdString();
        const QPoint afterLink = shown.cursorRect(found).center();
        user.click(*shown.viewport(), afterLink - QPoint(4, 0));
    }

    static int sumOfNumbers(const QString& text)
    {
        static const QRegularExpression number(R"(\b\d+\b)");
        int sum = 0;
        for (auto found = number.globalMatch(text); found.hasNext();)
            sum += found.next().captured().toInt();
        return sum;
    }

    const QString toCalculate = "Bulletins à calculer";
    const QString headcount = "Effectif par établissement";
};

TEST_F(WidgetPanel, CountsTheEmployeesOfTheListAndLeadsToTheirPayslips)
{
    choose({headcount, toCalculate});
    user.command("Liste des salariés");
    user.command("Actifs");
    EXPECT_EQ(sumOfNumbers(page(headcount).toPlainText()), user.rows().size());
    user.command(toCalculate);
    const QStringList before = user.rows();
    ASSERT_GT(before.size(), 1);

    const QString first = page(toCalculate).document()->toPlainText();
    const QString name = before.front().section('|', 1, 1);
    ASSERT_THAT(first, Says(name));
    click(toCalculate, name);
    EXPECT_THAT(user.screen().title(), Says(name));
    user.press(Qt::Key_F9);
    user.command("Enregistrer");
    user.press(Qt::Key_Escape);
    // By itself, once the calculation is over.
    EXPECT_TRUE(user.waitFor([&] { return user.rows() == before.mid(1); }));
    EXPECT_THAT(page(toCalculate).toPlainText(), testing::Not(Says(name)));
    EXPECT_EQ(user.screenNumber(), 174);
}

TEST_F(WidgetPanel, KeepsItsOrderAndItsOptionsAndCanBeHidden)
{
    choose({toCalculate, headcount});
    const int height = page(toCalculate).height();
    click(toCalculate, "régler");
    auto* rows = user.screen().findChild<QLineEdit*>();
    ASSERT_NE(rows, nullptr);
    user.click(*rows);
    user.press(Qt::Key_A, Qt::ControlModifier);
    user.type("5");
    user.run([this] { user.screen().findChild<QComboBox*>()->setCurrentText("En liste"); });
    user.click("OK");
    EXPECT_THAT(page(toCalculate).toPlainText(), Says("AUBRY"));
    EXPECT_EQ(page(toCalculate).height(), height + 2 * 35);

    const TWidgets again(userFileTag(), [](int) { return true; });
    ASSERT_EQ(again.nombre(), 2);
    EXPECT_EQ(again.widget(0)->nom, toCalculate);
    EXPECT_EQ(again.widget(0)->nbElements, 5);
    EXPECT_EQ(again.widget(1)->nom, headcount);

    click(toCalculate, "détacher");
    QWidget* alone = page(toCalculate).window();
    EXPECT_EQ(alone->windowTitle(), toCalculate);
    user.run([&] { alone->close(); });
    EXPECT_TRUE(panel().isAncestorOf(alone));
    EXPECT_LT(alone->y(), page(headcount).parentWidget()->y());

    user.command("Encadrés");
    EXPECT_TRUE(panel().isHidden());
    user.command("Fermer la société");
    user.command("Encadrés");
    EXPECT_THAT(page(headcount).toPlainText(), Says("serveur"));
}

TEST_F(WidgetPanel, OneThatIsDetachedForgetsAClosedCompanyThoughThePanelIsHidden)
{
    choose({headcount});
    click(headcount, "détacher");
    user.command("Encadrés");
    user.command("Fermer la société");
    EXPECT_THAT(page(headcount).toPlainText(), Says("serveur"));
}

} // namespace
} // namespace ravo::test
