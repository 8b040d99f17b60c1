// Letters: their file, and how they are cut into pages.
#include "toolkit/fields/word-processor/letter_edit.h"

#include "core/platform/paths.h"
#include "support/core/sandbox.h"

#include <QMimeData>
#include <QTest>
#include <QTextBlock>
#include <QTextDocumentFragment>

namespace ravo::test {
namespace {

using ::testing::ElementsAre;

QByteArray picture()
{
    return contentOf(dataFolder() + "forms/logo.png");
}

std::unique_ptr<QTextDocument> sampleLetter()
{
    std::unique_ptr<QTextDocument> letter = nouvelleLettre();
    QTextCursor cursor(letter.get());
    QTextBlockFormat tabbed;
    tabbed.setTabPositions({QTextOption::Tab(200, QTextOption::RightTab),
                            QTextOption::Tab(300, QTextOption::DelimiterTab, u',')});
    tabbed.setLeftMargin(20);
    cursor.setBlockFormat(tabbed);
    QTextCharFormat bold;
    bold.setFontWeight(QFont::Bold);
    bold.setFontPointSize(14);
    cursor.insertText("Fait\ten {2026}\tl'été", bold);
    QTextBlockFormat centred;
    centred.setAlignment(Qt::AlignHCenter);
    centred.setPageBreakPolicy(QTextFormat::PageBreak_AlwaysBefore);
    cursor.insertBlock(centred, {});
    insereImage(cursor, picture(), PlaceImage::ADroite);
    cursor.movePosition(QTextCursor::End);
    cursor.insertText(QString(QChar::ObjectReplacementCharacter),
                      formatDeMarque({3, "Nom & prénom", "RVO;31;3"}, bold));
    cursor.insertText(" <fin>  deux blancs", QTextCharFormat());
    return letter;
}

TEST(LetterDocument, ComesBackAsItWasWritten)
{
    const std::unique_ptr<QTextDocument> letter = sampleLetter();
    const QByteArray file = writeLettre(*letter, {{3, 501}});
    const std::unique_ptr<QTextDocument> back = readLettre(file);
    ASSERT_TRUE(back);
    EXPECT_EQ(writeLettre(*back), file);
    EXPECT_EQ(back->toPlainText(), letter->toPlainText());
    EXPECT_THAT(champsDeLaLettre(*back), ElementsAre(501));
    EXPECT_EQ(back->begin().blockFormat().tabPositions().size(), 2);
    EXPECT_TRUE(file.contains(picture().toBase64()));

    fillMarques(*back, [](const MarqueChamp& mark) {
        return QString("<%1, once %2>").arg(mark.numero).arg(mark.repere);
    });
    EXPECT_TRUE(back->toPlainText().contains("<501, once 3> <fin>  deux blancs"));
    EXPECT_FALSE(readLettre(file.chopped(file.size() / 3)));
    EXPECT_FALSE(readLettre("<p>Du texte</p>"));
    EXPECT_FALSE(readLettre({}));
}

TEST(LetterDocument, APageHoldsWholeParagraphsUnlessOneIsTaller)
{
    std::unique_ptr<QTextDocument> letter = nouvelleLettre();
    QTextCursor cursor(letter.get());
    const QString tall = QString("mot ").repeated(4000);
    cursor.insertText("Un\nDeux\n" + tall + "\nTrois\nQuatre");
    QTextBlockFormat newPage;
    newPage.setPageBreakPolicy(QTextFormat::PageBreak_AlwaysBefore);
    cursor.setBlockFormat(newPage);
    layOutPage(*letter, LargeurLettre);

    const std::vector<PageDeLettre> pages = pagesDeLettre(*letter, HauteurLettre);
    ASSERT_GT(pages.size(), 4u);
    EXPECT_EQ(pages[0].dernier, 2);
    EXPECT_EQ(pages[1].premiereLigne, 0);
    int line = 0;
    for (std::size_t rank = 1; rank + 1 < pages.size(); ++rank) {
        EXPECT_EQ(pages[rank].premier, 3);
        EXPECT_EQ(pages[rank].premiereLigne, line);
        EXPECT_LE(pages[rank].hauteur, HauteurLettre);
        line = pages[rank].derniereLigne;
    }
    EXPECT_EQ(pages[pages.size() - 2].dernier, 4);
    EXPECT_EQ(pages.back().premier, 5);
}

TEST(LetterDocument, AParagraphThatFollowsAPageBreakStaysOnThatPage)
{
    TexteDeLettre edit;
    QTextBlockFormat newPage;
    newPage.setPageBreakPolicy(QTextFormat::PageBreak_AlwaysBefore);
    edit.textCursor().setBlockFormat(newPage);
    QTest::keyClicks(&edit, "Un");
    QTest::keyClick(&edit, Qt::Key_Return);
    QTest::keyClicks(&edit, "Deux");
    const QTextBlock first = edit.document()->begin();
    EXPECT_EQ(first.blockFormat().pageBreakPolicy(), QTextFormat::PageBreak_AlwaysBefore);
    EXPECT_EQ(first.next().blockFormat().pageBreakPolicy(), QTextFormat::PageBreak_Auto);
    edit.undo();
    edit.undo();
    EXPECT_EQ(edit.toPlainText(), "Un");
}

// A copied mark gets a number of its own, and keeps its place if Undo brings the first one back.
TEST(LetterDocument, CopiesKeepTheirFormatsAndTheirFields)
{
    struct Edit : TexteDeLettre {
        using TexteDeLettre::createMimeDataFromSelection;
        using TexteDeLettre::insertFromMimeData;
    } edit;
    edit.display(sampleLetter());
    edit.adopteMarque = [](const MarqueChamp& mark) -> std::optional<MarqueChamp> {
        return MarqueChamp{mark.numero + 10, mark.libelle, mark.source};
    };
    edit.selectAll();
    const std::unique_ptr<QMimeData> copied(edit.createMimeDataFromSelection());
    edit.moveCursor(QTextCursor::End);
    edit.insertFromMimeData(copied.get());
    EXPECT_THAT(champsDeLaLettre(*edit.document()), ElementsAre(3, 13));
    edit.undo();
    EXPECT_THAT(champsDeLaLettre(*edit.document()), ElementsAre(3));
}

} // namespace
} // namespace ravo::test
