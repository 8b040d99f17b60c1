#include "core/printing/output/printers.h"
#include "list_fixture.h"
#include "support/ui/scenario.h"
#include "toolkit/preview/preview/preview_field.h"
#include "toolkit/preview/preview/preview_window.h"
#include "toolkit/preview/preview/preview_zone.h"
#include "toolkit/preview/printing.h"

#include <QApplication>
#include <QComboBox>
#include <QFileInfo>
#include <QLineEdit>
#include <QPointer>
#include <QPrintDialog>
#include <QScrollBar>
#include <QTest>
#include <QTimer>
#include <QToolButton>

namespace ravo::test {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class Preview : public ListTest {
protected:
    ~Preview() override { delete window; }

    void open()
    {
        output = {.code = destination_code::Graphic, .settings = {.optionSortie = true}};
        ASSERT_EQ(printList(), ResultatEdition::Faite);
        findWindow();
    }

    void findWindow()
    {
        for (QWidget* each : QApplication::topLevelWidgets()) {
            if (auto* preview = dynamic_cast<TMDIBrouillon*>(each))
                window = preview;
        }
        ASSERT_TRUE(window);
        window->activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(window));
    }

    QToolButton* button(const char* name) const { return window->findChild<QToolButton*>(name); }
    void click(const char* name) const { QTest::mouseClick(button(name), Qt::LeftButton); }
    void press(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) const
    {
        QTest::keyClick(window->focusWidget(), key, modifiers);
    }

    void enter(const char* combo, const QString& text) const
    {
        auto* choice = window->findChild<QComboBox*>(combo);
        choice->lineEdit()->selectAll();
        QTest::keyClicks(choice, text);
        QTest::keyClick(choice, Qt::Key_Return);
    }

    TPreviewZone* zoneOf(int page) const
    {
        for (QObject* child : window->children()) {
            if (auto* zone = dynamic_cast<TPreviewZone*>(child);
                zone && zone->isVisible() && zone->page() == page)
                return zone;
        }
        return nullptr;
    }

    QPointer<TMDIBrouillon> window;
};

TEST_F(Preview, PagesTurnByMouseAndKeyboardAndClosingFreesTheSpool)
{
    ASSERT_NO_FATAL_FAILURE(open());
    EXPECT_EQ(IMPRESS_DerniereLivraison().genre, Livraison::Apercu);
    EXPECT_THAT(window->pagesShown(), ElementsAre(1));
    EXPECT_FALSE(button("precedente")->isEnabled());
    EXPECT_TRUE(window->isMaximized());
    EXPECT_EQ(zoneOf(1)->verticalScrollBar()->maximum(), 0); // the whole page
    enter("zoom", "100");
    zoneOf(1)->setFocus();
    const QImage first = zoneOf(1)->grab().toImage();

    click("suivante");
    EXPECT_NE(zoneOf(2)->grab().toImage(), first);
    press(Qt::Key_End, Qt::ControlModifier);
    EXPECT_THAT(window->pagesShown(), ElementsAre(3));
    EXPECT_FALSE(button("suivante")->isEnabled());
    press(Qt::Key_Up);
    EXPECT_GT(zoneOf(2)->verticalScrollBar()->value(), 0);
    click("premiere");
    EXPECT_EQ(zoneOf(1)->grab().toImage(), first);

    EXPECT_EQ(temporaryFiles().size(), 1);
    press(Qt::Key_Escape);
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_FALSE(window);
    EXPECT_EQ(*notified, "nkfjehgo"); // never "i": nothing was printed
    EXPECT_THAT(temporaryFiles(), IsEmpty());
}

TEST_F(Preview, ZoomGridAndMagnifier)
{
    rows = 440;
    ASSERT_NO_FATAL_FAILURE(open());
    for (const char* typed : {"30", "abc", "0", "-5"}) {
        enter("zoom", typed);
        EXPECT_EQ(window->zoom(), 30) << typed;
    }
    for (int page = 1; page < 7; ++page)
        click("suivante");
    for (const char* typed : {"2*2", "5*3", "0*1", "x"}) {
        enter("disposition", typed);
        EXPECT_THAT(window->pagesShown(), ElementsAre(5, 6, 7, 8)) << typed;
    }

    QTest::mouseClick(zoneOf(6)->viewport(), Qt::LeftButton);
    EXPECT_THAT(window->pagesShown(), ElementsAre(6));
    EXPECT_EQ(window->zoom(), 100);
    EXPECT_FALSE(window->findChild<QComboBox*>("zoom")->isVisible());
    press(Qt::Key_Space);
    EXPECT_THAT(window->pagesShown(), ElementsAre(5, 6, 7, 8));
    EXPECT_EQ(window->zoom(), 30);
    click("derniere");
    EXPECT_THAT(window->pagesShown(), ElementsAre(9, 10));
}

// As anywhere else: this machine has no printer, and next month's stands beside it.
TEST_F(Preview, ItsPdfIsNamedAfterTheDocument)
{
    ASSERT_NO_FATAL_FAILURE(open());
    QString proposed;
    QTimer::singleShot(0, [&] {
        auto* dialog = qobject_cast<QPrintDialog*>(QApplication::activeModalWidget());
        ASSERT_TRUE(dialog);
        proposed = dialog->findChild<QLineEdit*>("filename")->text();
        dialog->reject();
    });
    press(Qt::Key_P, Qt::ControlModifier);
    EXPECT_EQ(QFileInfo(proposed).fileName(), "LISTE.pdf");
}

TEST_F(Preview, ATruncatedFileEndsAtItsLastPageAndStaysOnDisk)
{
    const QByteArray whole = contentOf(spoolList());
    writeFile("cut.spo", whole.left(whole.size() / 2));
    ASSERT_TRUE(TMDIBrouillon::OuvreFichier("cut.spo"));
    ASSERT_NO_FATAL_FAILURE(findWindow());
    click("derniere");
    EXPECT_THAT(window->pagesShown(), ElementsAre(2));
    EXPECT_FALSE(button("suivante")->isEnabled());
    delete window;
    EXPECT_TRUE(QFile::exists("cut.spo"));
}

TEST_F(Preview, AFieldShowsItsSpoolAndKeepsItWhenTheNextCannotBeRead)
{
    installPrinting();
    QString spool = spoolList();
    const auto contexte = std::make_shared<ContexteEcran>();
    contexte->bind(200, 1, spool);
    Scenario user;
    user.defineScreen(9999, R"(<Ecran Title="Bulletin" W="600" H="500">
        <Champ TypeChamp="apercu" CodeFile="200" CodeChamp="1"/></Ecran>)");
    user.open(9999, contexte);
    const TChampPreview& field = *user.screen().find<TChampPreview>();
    EXPECT_EQ(field.page(), 1);

    auto* zone = field.findChild<QAbstractScrollArea*>();
    EXPECT_GT(zone->height(), 300);
    for (int turn = 0; turn < 3; ++turn)
        static_cast<TPreviewZone*>(zone)->wheeledPastEdge(1);
    EXPECT_EQ(field.page(), 3);

    spool = "absent.spo";
    user.run([&] { user.screen().Reaffiche(); });
    EXPECT_EQ(field.page(), 3);
    EXPECT_EQ(user.screenNumber(), 9999);
}

} // namespace
} // namespace ravo::test
