#include "core/platform/settings.h"
#include "core/printing/form/form_writing.h"
#include "core/printing/mask/mask_descriptor.h"
#include "core/printing/output/printers.h"
#include "core/runtime/texts.h"
#include "list_fixture.h"
#include "support/core/little_room.h"
#include "support/core/recorded_interaction.h"
#include "toolkit/preview/character_printer.h"
#include "toolkit/preview/documents.h"
#include "toolkit/preview/pdf.h"
#include "toolkit/preview/render/object_painter.h"

#include <QPainter>
#include <QPrinter>
#include <QTcpServer>
#include <QTcpSocket>

#include <future>
#include <random>

namespace ravo::test {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class Rendering : public ListTest {
protected:
    static QStringList pagesOf(const QString& spool)
    {
        EXPECT_TRUE(convertSpoolToPdf(spool, "out.pdf"));
        return pdfPages("out.pdf");
    }

    static QByteArray spoolOf(const QByteArray& body, int modelNumber = CompactModel)
    {
        return EnteteSpool{2, "WD", modelNumber}.encode() + body + "\f\r\n";
    }

    // At 254 dots per inch, a millimetre is ten dots.
    static QColor colourAt(const QImage& page, double x, double y)
    {
        return page.pixelColor(x * 10, y * 10);
    }

    RecordedInteraction user;
};

TEST_F(Rendering, AListBecomesThreeA4PagesOfText)
{
    for (const auto& [mask, count] : {std::pair(DrawnList, 120), std::pair(CharacterList, 200)}) {
        useMask(mask, count);
        output = pagesTo(ModeSortie::Pdf, "liste.pdf");
        ASSERT_EQ(printList(), ResultatEdition::Faite);
        EXPECT_EQ(IMPRESS_DerniereLivraison().genre, Livraison::Pdf);

        const QStringList pages = pdfPages("liste.pdf");
        ASSERT_EQ(pages.size(), 3);
        for (int page = 0; page < 3; ++page) {
            EXPECT_THAT(pages[page], Holds("Liste des salariés"));
            EXPECT_THAT(pages[page], Holds(QString("Page %1").arg(page + 1)));
        }
        const QString text = pages.join("");
        EXPECT_EQ(text.count("Éléonore"), count);
        for (int each = 1; each <= count; ++each)
            ASSERT_THAT(text, Holds(QString("M%1 Éléonore 05/01/2026 1 234,56 €").arg(each)));
        EXPECT_EQ(pdfPicture("liste.pdf", 1, 72).size(), QSize(595, 842));
    }
    EXPECT_EQ(*notified, "nionio");
    EXPECT_THAT(temporaryFiles(), IsEmpty());

    // The frame's third bar is one unbroken line down the page, whatever the rows hold.
    const QImage page = pdfPicture("liste.pdf", 1, 254);
    const double bar = 6.35 + 20.5 * 25.4 / 17;
    for (double y = 16; y < 270; y += 0.5)
        ASSERT_LT(std::min(colourAt(page, bar, y).value(), colourAt(page, bar - 0.1, y).value()),
                  128)
            << y;
}

TEST_F(Rendering, ChildrenStayInsideThePageAndNothingRepeats)
{
    useMask(R"(
        title "Services"
        block 0
          row group | Service {1.1 integer}
          level 1
            heading
              row subhead | Membres
            block 0
              row item | {1.2 text}
            summary
              row subtotal | Sous-total
          end
        block 1
          row total | Fin {1.1 integer})",
            30);
    int child = 0;
    levels[1].lectureFiche = [&](DemandeFiche mode) {
        if (mode != DemandeFiche::NouvellePage)
            child = mode == DemandeFiche::Premiere ? 1 : child + 1;
        return ReponseFiche::preteSi(child <= 2 * row);
    };
    const QStringList pages = pagesOf(spoolList());
    const QString text = pages.join("");
    EXPECT_EQ(text.count("Éléonore"), 30 * 31);
    EXPECT_EQ(text.count("Service "), 30);
    EXPECT_EQ(text.count("Sous-total"), 30);
    for (int page = 0; page < pages.size(); ++page)
        EXPECT_EQ(pages[page].trimmed().section(u'\n', -1).trimmed(),
                  QString("Page %1").arg(page + 1));
}

TEST_F(Rendering, LinesStopAboveTheFixedTotalsOfAForm)
{
    useMask(R"(
        forms page
        block 1 until=55
          row height=10 | ligne
        overflow at=60
          row | Suite
        summary at=60
          row | Net)",
            7);
    const QStringList pages = pagesOf(spoolList());
    ASSERT_EQ(pages.size(), 2);
    EXPECT_EQ(pages[0].simplified(), "ligne ligne ligne ligne ligne Suite");
    EXPECT_EQ(pages[1].simplified(), "ligne ligne Net");
}

TEST_F(Rendering, AGraphicMaskDrawsTextLineFrameAndPicture)
{
    QImage logo(4, 4, QImage::Format_RGB32);
    logo.fill(Qt::green);
    logo.save("Logo.png");
    // At 45.385 mm, the bytes of the position are CR LF.
    useMask(R"(
        forms page
        margins 0 0 0 0
        block 0
          frame 10 10 20 20 fill=#FF0000 radius=2
          rule 10 40 100 0 stroke=#0000FF thickness=1
          picture 50 10 20 20 | logo.PNG
          text 45.385 60 100 10 size=14 | Bonjour {1.2 text upper}
          text 10 80 50 60 lines=12 top | )" +
                QString("très long ").repeated(20) + "fin",
            1);
    const QString text = pagesOf(spoolList()).join("");
    EXPECT_THAT(text, Holds("Bonjour ELEONORE"));
    EXPECT_THAT(text, Holds("fin"));
    const QImage page = pdfPicture("out.pdf", 1, 254);
    EXPECT_EQ(colourAt(page, 20, 20), Qt::red);
    EXPECT_EQ(colourAt(page, 60, 40), Qt::blue);
    EXPECT_GT(colourAt(page, 60, 20).green(), 240);
    EXPECT_LT(colourAt(page, 60, 20).red(), 20);
    EXPECT_EQ(colourAt(page, 40, 20), Qt::white);
}

// At its full size it takes three lines, and the third would be cut.
TEST_F(Rendering, ALongNameIsNarrowedRatherThanCut)
{
    useMask(R"(
        forms page
        margins 0 0 0 0
        block 0
          text 10 10 36 7.1 lines=2 size=8 pad=0 | SOUZA DOS SANTOS PEREIRA Maria da Conceição)",
            1);
    EXPECT_THAT(pagesOf(spoolList()).join("").simplified(), Holds("Maria da Conceição"));
    const QImage page = pdfPicture("out.pdf", 1, 254);
    const auto isInked = [&](double y) {
        for (double x = 10; x < 46; x += 0.1) {
            if (colourAt(page, x, y).lightness() < 200)
                return true;
        }
        return false;
    };
    EXPECT_TRUE(isInked(12) && isInked(15));
    EXPECT_FALSE(isInked(16.9));
}

TEST_F(Rendering, ANameTakesTwoLinesOfItsRowRatherThanLoseItsEnd)
{
    useMask(R"(
        forms page
        margins 0 0 0 0
        block 0
          text 10 10 36 5.2 size=9 pad=0 | VANDENBROUCKE-DELACROIX Marie-Christine)",
            1);
    EXPECT_THAT(pagesOf(spoolList()).join(""),
                testing::AllOf(Holds("VANDENBROUCKE-DELACROIX"), Holds("Marie-Christine")));
}

TEST_F(Rendering, ASavedSpoolAndItsCopyGiveTheSamePagesOnAnyThread)
{
    useMask("landscape\n" + DrawnList, 70);
    SpoolCopy copy("copie.dup");
    const QStringList pages = pagesOf(spoolList());
    ASSERT_TRUE(copy.finish());
    const QImage picture = pdfPicture("out.pdf", 3);

    ASSERT_TRUE(std::async(std::launch::async, [] {
                    return convertSpoolToPdf("copie.dup", "copie.pdf");
                }).get());
    EXPECT_EQ(pages.size(), 3);
    EXPECT_EQ(pdfPages("copie.pdf"), pages);
    EXPECT_EQ(pdfPicture("copie.pdf", 3), picture);
    EXPECT_GT(picture.width(), picture.height());
}

TEST_F(Rendering, ATruncatedSpoolKeepsItsPagesAndNoiseIsRefused)
{
    const QByteArray whole = contentOf(spoolList());
    writeFile("cut.spo", whole.left(whole.size() / 2));
    const QStringList pages = pagesOf("cut.spo");
    ASSERT_EQ(pages.size(), 2);
    EXPECT_THAT(pages[1], Holds("Éléonore"));
    EXPECT_FALSE(pdfOfSpool("cut.spo", {}));
    TRealPrint cut({SpoolFile::kept("cut.spo")});
    EXPECT_TRUE(cut.PrepareImpression() && !cut.EcritPDF("cut.pdf"));
    EXPECT_THAT(user.errors, ElementsAre(Holds("incomplète")));

    std::mt19937 random(9);
    for (int round = 0; round < 60; ++round) {
        QByteArray noisy = whole.left(6000);
        for (int change = 0; change < 20 * round; ++change)
            noisy[EnteteSpool::Size + random() % 5900] = char(random());
        writeFile("noise.spo", noisy);
        const PdfResult result = convertSpoolToPdf("noise.spo", "noise.pdf");
        EXPECT_TRUE(result || result.status == PdfResult::UnreadableSpool);
    }
    writeFile("noise.spo", whole.mid(777));
    EXPECT_FALSE(TRealPrint({SpoolFile::kept("noise.spo")}).PrepareImpression());
    EXPECT_EQ(user.messages.size(), 1u);
}

TEST_F(Rendering, OldSpoolsAndZonesAreStillRead)
{
    QByteArray record(194, 0);
    record[0] = '$';
    record[11] = record[15] = 0x10; // 4096 twips a side
    record.replace(18, 7,
                   "\x06"
                   "Ancien");
    QByteArray old = spoolOf("\x90t\x82 \xB3\r\n" + record + "\r\n", 194);
    writeFile("old.spo", old.replace("020312", "990304"));
    EXPECT_THAT(pagesOf("old.spo").join(""), Holds("Ancien"));
    EXPECT_THAT(pdfPages("out.pdf").join(""), Holds("Été"));

    QByteArray zones;
    for (int i = 0; i < 7; ++i) {
        const QByteArray document = "lettre" + QByteArray::number(i) + ".hed";
        writeFile(document,
                  "<lettre version='1'><p><t>Avant</t></p><p><t>Cher </t>"
                  "<champ n='1' gras='1'/><t>, {2026}</t></p><p><t>Après</t></p></lettre>");
        zones += "#F" + document + ";00002;00002;\r\n#C1; Paul \r\n";
    }
    writeFile("zones.spo", spoolOf(zones + "#Fabsent.hed;1;1;\r\n#C1;x\r\nSignature\r\n"));
    EXPECT_EQ(pagesOf("zones.spo").join("").simplified(),
              QString("Cher Paul, {2026} ").repeated(7) + "Signature");
}

TEST_F(Rendering, ATurnedTextStandsAtTheSidesOfThePageThatItNames)
{
    using namespace form_text;
    constexpr int dots = 200, twipsPerDot = 10;
    const struct {
        int angle;
        std::uint8_t side, height;
        bool right, bottom;
    } cases[] = {{90, Left, Top, false, false},
                 {90, Right, Bottom, true, true},
                 {270, Left, Bottom, false, true},
                 {270, Right, Top, true, false}};
    for (const auto& c : cases) {
        FormObject object;
        object.width = object.height = dots * twipsPerDot;
        object.text = "Net";
        object.size = 120;
        object.angle = c.angle;
        object.textFlags = c.side | SingleLine;
        object.vertical = c.height;
        QImage page(dots, dots, QImage::Format_Grayscale8);
        page.fill(Qt::white);
        QPainter painter(&page);
        painter.scale(1.0 / twipsPerDot, 1.0 / twipsPerDot);
        ObjectPainter({}).draw(painter, object, false);
        painter.end();

        QRect ink;
        for (int y = 0; y < dots; ++y) {
            for (int x = 0; x < dots; ++x)
                ink |= qGray(page.pixel(x, y)) < 128 ? QRect(x, y, 1, 1) : QRect();
        }
        ASSERT_FALSE(ink.isEmpty());
        EXPECT_EQ(ink.center().x() > dots / 2, c.right) << c.angle << ' ' << int(c.side);
        EXPECT_EQ(ink.center().y() > dots / 2, c.bottom) << c.angle << ' ' << int(c.height);
    }
}

TEST_F(Rendering, AMaskPrintsLettersAndDrawnForms)
{
    writeFile("GA/L.HED", "<lettre version='1'><p><t>Chère </t><champ n='7'/></p>"
                          "<p><t>Seconde page</t></p></lettre>");
    useMask(R"(
        forms page
        margins 20 20 20 20
        block 0
          letter "GA/L.HED" 1 1 250 | 7 {1.2 text 20}
          page
          letter "GA/L.HED" 2 2 10)",
            1);
    EXPECT_THAT(pagesOf(spoolList()), ElementsAre(Holds("Chère Éléonore"), Holds("Seconde page")));

    // The variables are stacked in another order than they are read in; the page break comes first.
    Form form = baseForm();
    const auto add = [&](FormKind kind, int tenths) {
        TObjetItem item =
            newFormObject(kind, {twipsOfTenths(200), twipsOfTenths(tenths)}, form.page);
        item.object.width = 4000;
        form.bands[0].objects.push_back(item);
    };
    add(FormKind::PageBreak, 1000);
    add(FormKind::Variable, 1500);
    add(FormKind::Variable, 300);
    writeFile("GA/F.FOR", formFile(form));
    useMask(R"(
        forms page
        margins 0 0 0 0
        block 0
          form "GA/F.FOR" | {1.2 text 20} | {1.3 date})",
            1);
    EXPECT_THAT(pagesOf(spoolList()), ElementsAre(Holds("Éléonore"), Holds("2026")));
    EXPECT_THROW(compileMask("block 0\nform \"GA/F.FOR\" | {1.2 text}", "x"), SourceError);
}

TEST_F(Rendering, AFailedDeliveryIsReportedAndAnswersStopped)
{
    output = pagesTo(ModeSortie::Pdf, "/proc/nowhere/liste.pdf");
    EXPECT_EQ(printList(), ResultatEdition::Arretee);
    output = {.code = destination_code::Graphic, .settings = {.peripherique = "absente"}};
    EXPECT_EQ(printList(), ResultatEdition::Arretee);

    EXPECT_THAT(user.errors,
                ElementsAre(Holds(programText(u"E00005")), Holds("Aucune imprimante")));
    EXPECT_EQ(*notified, "nlonlo");
    EXPECT_EQ(IMPRESS_DerniereLivraison().genre, Livraison::Rien);
    EXPECT_THAT(temporaryFiles(), IsEmpty());
}

TEST_F(Rendering, APdfThatLacksItsLastBytesIsNotWritten)
{
    const QString spool = spoolList();
    ASSERT_TRUE(convertSpoolToPdf(spool, "whole.pdf"));
    const LittleRoom room(contentOf("whole.pdf").size() - 100);
    EXPECT_EQ(convertSpoolToPdf(spool, "cut.pdf").status, PdfResult::NotWritten);
    EXPECT_FALSE(QFile::exists("cut.pdf"));
}

TEST_F(Rendering, ATextMaskMaySetItsGrid)
{
    useMask("forms text\nblock 0\nline \"Ligne\"", 50);
    ASSERT_EQ(pagesOf(spoolList()).size(), 1);
    const auto setting = [](std::string_view code, int perInch, int margin) {
        using D = MaskDescriptor;
        const D line = D::system(code).set(D::File, perInch).set(D::Field, margin);
        return '@' + line.raw().toByteArray() + "\r\n";
    };
    const QString path = productPath(maskFormPath("LISTE", MaskForm::Text));
    writeFile(path, setting("I1", 10, 50) + setting("I2", 6, 50) + contentOf(path));

    EXPECT_EQ(pagesOf(spoolList()).size(), 2);
    const QImage page = pdfPicture("out.pdf", 1);
    const auto isBlank = [](const QImage& part) {
        QImage white(part.size(), part.format());
        white.fill(Qt::white);
        return part == white;
    };
    EXPECT_TRUE(isBlank(page.copy(0, 0, page.width(), page.height() / 2 - 2)));
    EXPECT_TRUE(isBlank(page.copy(0, 0, page.width() / 2 - 2, page.height())));
    EXPECT_FALSE(isBlank(page));
}

TEST_F(Rendering, TheScreenDestinationShowsTextPagesOf132Columns)
{
    ASSERT_TRUE(saveDestination({"EC", "Écran", DestinationType::Screen, Conversion::None, 20}));
    useMask("forms text\nblock 0\nline \"" + QString(100, 'a') + "{date 10}" + QString(40, 'b') +
                '"',
            30);
    printHooks().deliver = [](SpooledDocument shown) {
        EXPECT_TRUE(shown.settings.optionSortie);
        EXPECT_THAT(pagesOf(shown.spool.path()),
                    ElementsAre(Holds(QString(21, 'b') + u'»'), Holds("aaa")));
        return Livraison::Apercu;
    };
    output.code = "EC";
    EXPECT_EQ(printList(), ResultatEdition::Faite);
    EXPECT_EQ(IMPRESS_DerniereLivraison().genre, Livraison::Apercu);
}

TEST_F(Rendering, APrinterGetsTheChosenPages)
{
    TRealPrint renderer({SpoolFile::kept(spoolList())});
    ASSERT_TRUE(renderer.PrepareImpression());
    QPrinter printer(QPrinter::HighResolution);
    printer.setOutputFileName("paper.pdf");
    ASSERT_TRUE(renderer.ImprimeSur(printer, {2, 3}));
    EXPECT_THAT(pdfPages("paper.pdf"), ElementsAre(Holds("Page 2"), Holds("Page 3")));

    // The same over that file, with no room left.
    const QByteArray good = contentOf("paper.pdf");
    {
        const LittleRoom disk(1000);
        EXPECT_FALSE(renderer.ImprimeSur(printer));
    }
    EXPECT_EQ(contentOf("paper.pdf"), good);
    EXPECT_THAT(user.errors, testing::Not(IsEmpty()));
}

TEST_F(Rendering, ATextPrinterGetsItsSequencesAndNoFileThatAValueNames)
{
    Destination printer = *findDestination(destination_code::Graphic);
    printer.sequences[0] = "\x1B\x0E";
    printer.sequences[sequence::JobStart] = "\x1B@";
    ASSERT_TRUE(saveDestination(printer));
    writeFile("logo.bin", "LOGO");
    writeFile("secret", "SECRET");
    name = "\tsecret\té";
    useMask("forms text\nblock 0\nline \"{sequence0}│\\tlogo.bin\\t{1.2 text 9}\"", 1);
    output = pagesTo(ModeSortie::Spool, "texte.spo");
    output.settings.modeCaractere = true;
    ASSERT_EQ(printList(), ResultatEdition::Faite);
    EXPECT_EQ(characterOutput("texte.spo", false), "\x1B@\x1B\x0E\xB3LOGO secret \x82\r\n\f");
}

TEST(Documents, ADownloadIsWholeOrAbsent)
{
    QTcpServer server;
    ASSERT_TRUE(server.listen(QHostAddress::LocalHost));
    userSettings().setValue("Internet/Serveur",
                            QString("http://127.0.0.1:%1").arg(server.serverPort()));
    QByteArray answer;
    QObject::connect(&server, &QTcpServer::newConnection, [&] {
        QTcpSocket* socket = server.nextPendingConnection();
        QObject::connect(socket, &QIODevice::readyRead, [&, socket] {
            socket->write("HTTP/1.1 " + answer);
            socket->disconnectFromHost();
        });
    });
    for (const char* failure :
         {"404 Not Found\r\nContent-Length: 2\r\n\r\nno", "200 OK\r\nContent-Length: 0\r\n\r\n",
          "200 OK\r\nContent-Length: 100\r\n\r\nhalf"}) {
        answer = failure;
        EXPECT_FALSE(TelechargeFichier("doc.pdf", "doc.pdf")) << failure;
        EXPECT_FALSE(QFile::exists("doc.pdf"));
    }
    answer = "200 OK\r\nContent-Length: 5\r\n\r\nwhole";
    EXPECT_TRUE(TelechargeFichier("doc.pdf", "doc.pdf"));
    EXPECT_EQ(contentOf("doc.pdf"), "whole");
}

TEST(Documents, ADownloadIsEncryptedUnlessTheSettingSaysOtherwise)
{
    QTcpServer server;
    ASSERT_TRUE(server.listen(QHostAddress::LocalHost));
    userSettings().setValue("Internet/Serveur", QString("127.0.0.1:%1").arg(server.serverPort()));
    QByteArray received;
    QObject::connect(&server, &QTcpServer::newConnection, [&] {
        QTcpSocket* socket = server.nextPendingConnection();
        QObject::connect(socket, &QIODevice::readyRead, [&, socket] {
            received += socket->readAll();
            socket->disconnectFromHost();
        });
    });
    EXPECT_FALSE(TelechargeFichier("doc.pdf", "doc.pdf"));
    EXPECT_TRUE(received.startsWith('\x16')) << "the greeting of TLS";
}

TEST(Documents, ANumberedLabelNamesTheLatestDocument)
{
    const KeyedTexts former = programTexts();
    installProgramTexts({{"C026  ", "MANUEL.PDF"}, {"C027  ", "PS######.PDF"}});
    writeFile("docs/PSabcdef.PDF", "");
    EXPECT_TRUE(NomDocumentLibelle(27, "docs").endsWith("docs/MANUEL.PDF"));
    writeFile("docs/PS000003.PDF", "");
    writeFile("docs/ps000010.pdf", "");
    EXPECT_TRUE(NomDocumentLibelle(27, "docs/").endsWith("docs/ps000010.pdf"));
    installProgramTexts(former);
}

} // namespace
} // namespace ravo::test
