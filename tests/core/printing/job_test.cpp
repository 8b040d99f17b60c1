#include "core/datamodel/records/F_COL.h"
#include "core/forms/handler_tables.h"
#include "core/forms/named_values.h"
#include "core/printing/output/print_output.h"
#include "core/printing/standard_report.h"
#include "core/runtime/dates.h"
#include "core/runtime/texts.h"
#include "job_fixture.h"
#include "support/core/little_room.h"

#include <QBuffer>
#include <QRegularExpression>

namespace ravo::test {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

const QString TextFile = "01"; // 66 lines a page

QList<int> numbersAfter(const QString& tag, const QString& text)
{
    QList<int> numbers;
    for (const auto& match : QRegularExpression(tag + " *(\\d+)").globalMatch(text))
        numbers << match.captured(1).toInt();
    return numbers;
}

QList<int> upTo(int last)
{
    QList<int> numbers(last);
    std::iota(numbers.begin(), numbers.end(), 1);
    return numbers;
}

TEST_F(JobTest, PagesHoldEveryRecordOnceBetweenHeadingAndFooter)
{
    useMask(R"(forms text
        heading
          line "page{page 2}"
        block 0
          line "row{1.1 integer 4}"
        overflow
          line "more"
        summary
          line "end"
        footer
          line "foot")");
    rows = 130;
    const QString text = printed(TextFile);

    EXPECT_EQ(numbersAfter("row", text), upTo(130));
    const QStringList pages = text.split('\f');
    ASSERT_EQ(pages.size(), 4);
    EXPECT_TRUE(pages[1].startsWith("page 2\r\n"));
    EXPECT_TRUE(pages[1].endsWith("more\r\nfoot\r\n"));
    EXPECT_TRUE(pages[2].endsWith("row 130\r\nend\r\nfoot\r\n"));
    EXPECT_LT(pages[0].count('\n'), 66);
    EXPECT_EQ(IMPRESS_DerniereLivraison().pages, 3);
}

TEST_F(JobTest, ChildrenFollowTheirParentAcrossPagesAndHandlersRunOnce)
{
    useMask(R"(forms text
        heading
          line "top"
        block 0
          line "parent{1.1 integer 3}"
          level 1
            heading
              line "titles"
            block 0
              line "child{1.2 integer 4 handler=54}"
          end
        block 1
          line "total{1.3 integer 6}"
        footer
          line "foot")");
    int child = 0, serial = 0, total = 0;
    values = {{2, serial}, {3, total}};
    const HandlerScope handlers;
    SAISVARS_AjouteProcChamp(54, [&](FieldCall& call) {
        call.value.setNumber(++serial);
        total += serial;
        return Answer::Yes;
    });
    // Parent n has n - 1 children, so every kind of line comes to meet the end of a page.
    rows = 70;
    levels[1].lectureFiche = [&](DemandeFiche mode) { return next(mode, child, row - 1); };
    const QString text = printed(TextFile);

    const int children = 70 * 69 / 2;
    EXPECT_EQ(numbersAfter("parent", text), upTo(70));
    EXPECT_EQ(numbersAfter("child", text), upTo(children));
    EXPECT_EQ(total, children * (children + 1) / 2);
    EXPECT_EQ(text.count("total"), 70);
    for (const QString& page : text.split('\f', Qt::SkipEmptyParts)) {
        EXPECT_TRUE(page.startsWith("top\r\nparent") || page.startsWith("top\r\ntitles"));
        EXPECT_EQ(page.count("foot"), 1);
        EXPECT_FALSE(page.contains("titles\r\nfoot"));
    }
    EXPECT_THAT(user.errors, IsEmpty());
}

TEST_F(JobTest, ARecordCanAskForANewPageAndAnotherMask)
{
    useMask("forms text\nblock 0\nline \"a{1.1 integer 1}\"");
    useMask("forms text\nheading\nline \"other\"\nblock 0\nline \"b{1.1 integer 1}\"", "AUTRE");
    levels[0].lectureFiche = [&](DemandeFiche mode) {
        const int answer = next(mode, row, 4);
        if (mode != DemandeFiche::Suivante || row != 3)
            return answer;
        IMPRESS_ChangeMasque("AUTRE");
        return ReponseFiche::SurNouvellePage;
    };
    EXPECT_EQ(printed(TextFile), "a1\r\na2\r\n\fother\r\nb3\r\nb4\r\n\f");
}

TEST_F(JobTest, HiddenBlocksAndSilentRunsOnlyCallTheirHandlers)
{
    useMask(R"(forms sheet
        block 0 hidden
          line "{1.1 integer 1 handler=7}"
        block 1
          call 7
          line "shown"
        block 2
          line "{1.1 integer 1 handler=7}")");
    int calls = 0;
    const HandlerScope handlers;
    SAISVARS_AjouteProcChamp(7, [&](FieldCall&) { return yesIf(++calls); });
    levels[0].choixBlocs = [] { return Blocs{0, 1}; };
    EXPECT_EQ(printed("AA"), "shown\r\n");
    PRINT2_MasqueLigneEtat(true);
    EXPECT_EQ(printed("AA"), "");
    PRINT2_MasqueLigneEtat(false);
    EXPECT_EQ(calls, 4);
}

TEST_F(JobTest, TheBlocksOfARecordStayTogetherAndArePrintedOnce)
{
    useMask(R"(forms page text
        columns *
        heading
          row | top
        block 0
          row | row{1.1 integer plain}.
        block 1
          row height=9 | more{1.1 integer plain}.)");
    rows = 100;
    const QString lines = printed(TextFile);
    options.output = pagesTo(ModeSortie::Spool, "a.spo");
    ASSERT_EQ(launch(), ResultatEdition::Faite);
    for (const QString& text : {lines, fromCp1252(contentOf("a.spo"))}) {
        EXPECT_EQ(numbersAfter("row", text), upTo(100));
        EXPECT_EQ(numbersAfter("more", text), upTo(100));
    }
}

TEST_F(JobTest, AFillerRecordIsRepeatedDownThePage)
{
    useMask("forms text\nblock 0\nline \"{1.1 integer 1}\"");
    levels[0].lectureFiche = [&](DemandeFiche demande) {
        const int answer = next(demande, row, 2);
        return row == 2 ? ReponseFiche::TantQuIlYALaPlace : answer;
    };
    EXPECT_EQ(printed(TextFile), "1\r\n" + QString("2\r\n").repeated(64) + "\f");
}

TEST_F(JobTest, ARecordTallerThanAPageEndsTheLevelWithAnError)
{
    const QString lines = QString("line \"x\"\n").repeated(40);
    useMask("forms text\nblock 0\n" + lines + "block 1\n" + lines);
    EXPECT_EQ(printTo(TextFile), ResultatEdition::Faite);
    EXPECT_THAT(user.errors, ElementsAre(programText(u"E00003")));
}

TEST_F(JobTest, FieldsPrintByTheirType)
{
    ShortString<20> name = "Éléonore";
    Real amount = -1234.5, zero = 0;
    Day date = JourDepuisDate(31, 1, 2026);
    Int16 midnight = 1440;
    bool yes = true;
    Operand code = Operand::ofCode(u"SMIC");
    values = {{2, name}, {3, amount}, {4, date}, {5, midnight}, {6, yes}, {7, code}, {8, zero}};
    const HandlerScope handlers;
    for (const int answer : {0, 4})
        SAISVARS_AjouteProcChamp(10 + answer, [=](FieldCall&) { return Answer(answer); });

    const std::pair<QString, QString> cases[] = {
        {"1.2 text 4", "Éléo"},
        {"1.2 text 11 center upper", " ELEONORE  "},
        {"1.3 amount 10", " -1 234,50"},
        {"1.3 amount 9 left plain unsigned dec=1", "1234,5   "},
        {"1.3 amount 4", "*4,5"},
        {"1.8 amount 4 nozero", "    "},
        {"1.4 date 10", "31/01/2026"},
        {"1.4 date 8 layout=5", "31012026"},
        {"1.5 time 5", "00:00"},
        {"1.6 yesno 3", "Oui"},
        {"1.7 constant 6", "SMIC  "},
        {"1.2 text 3 handler=10", "   "},
        {"1.2 text 3 handler=14", "XXX"},
        {"13.10 date 3", "   "}, // unbound, and its descriptor holds CR LF
    };
    for (const auto& [field, expected] : cases) {
        useMask("forms sheet\nblock 0\nline \"@{" + field + "}$\"");
        EXPECT_EQ(printed("AA"), "@" + expected + "$\r\n") << field.toStdString();
    }
}

TEST_F(JobTest, SheetCellsKeepAccentsQuotesAndSeparators)
{
    useMask(R"(title "Absent de la feuille"
        columns 30 30 30 *
        heading
          row head | Nom | | [span=2] Solde
        block 0
          row item | {1.2 text} | {1.3 text} | {1.4 amount 8} | n° {1.1 integer})");
    QString name = "É \"Léo\"", note = "a;=1";
    double amount = 1234.5;
    values = {{2, name}, {3, note}, {4, amount}};
    EXPECT_EQ(printed("EE"), "=\"Nom\";=\"\";=\"Solde\";=\"\";\r\n"
                             "=\"É \"\"Léo\"\"\";\"=\"\"a;=1\"\"\";\" 1234,50\";=\"n° 1\";\r\n");
}

TEST_F(JobTest, ThePlainFileOfARowHasATabBetweenItsCells)
{
    useMask("forms sheet\ncolumns * 20 20r\nblock 0\nrow | {1.2 text 30} | solde | {1.3 amount}");
    QString name = "DUVAL";
    double balance = 1234.5;
    values = {{2, name}, {3, balance}};
    EXPECT_EQ(printed("AA"), "DUVAL\tsolde\t1234,50\r\n");
}

TEST_F(JobTest, ExportsAppendConvertAndFeedTheCallersDevice)
{
    useMask("forms sheet\nblock 0\nline \"é\"");
    const QString longName = QString(120, 'n') + ".txt";
    writeFile("PARAMIMPEXP.INI", "[Export Formats fixes]\r\nESSAI=OEM\r\n");
    for (int run = 0; run < 2; ++run) {
        options.output = {.code = "AA", .fileName = longName, .append = true, .nameGiven = true};
        launch();
    }
    EXPECT_EQ(contentOf(longName), "\x82\r\n\x82\r\n");

    QBuffer device;
    device.open(QIODevice::WriteOnly);
    options.exportDevice = &device;
    printTo("AA", "");
    EXPECT_EQ(device.data(), "\xE9\r\n");
}

TEST_F(JobTest, ValuesNeverBecomeSpoolCommands)
{
    useMask("forms text\nblock 0\nline \"{1.2 text 8}\"");
    QString hostile = "#F\t/x\t\f\r";
    values = {{2, hostile}};
    options.output = pagesTo(ModeSortie::Spool, "a.spo");
    ASSERT_EQ(launch(), ResultatEdition::Faite);
    EXPECT_EQ(contentOf("a.spo"), QByteArray("SPOKELM020312    2WD  -1").leftJustified(78) +
                                      "\r\n\x1D\x1E#F /x   \r\n\f\r\n");
}

TEST_F(JobTest, ARunningReportIsOneDocumentWhileOtherJobsRun)
{
    useMask("forms sheet\nblock 0\nline \"other\"");
    TravailEdition report;
    printHooks().CrochetChoixImprimante = [](OutputChoice& choice) {
        choice.code = TextFile;
        choice.fileName = "report.txt";
        choice.nameGiven = true;
        return true;
    };
    ASSERT_TRUE(RAPPORT_Standard(report, {GenreRapport::Debut}));
    for (int line = 1; line <= 150; ++line) {
        ASSERT_TRUE(
            RAPPORT_Standard(report, {.genre = GenreRapport(line % 2 ? 2 : 4), // as the one before
                                      .message = QString("ligne %1").arg(line)}));
        if (line == 70) {
            EXPECT_EQ(printed("AA"), "other\r\n");
        }
    }
    EXPECT_TRUE(RAPPORT_Standard(report, {GenreRapport::Fin}));
    EXPECT_FALSE(report);
    const QString text = fromCp1252(contentOf("report.txt"));
    EXPECT_EQ(numbersAfter("ligne", text), upTo(150));
    EXPECT_EQ(numbersAfter("Page", text), upTo(3));
}

TEST_F(JobTest, AFailedJobSaysSoLeavesNothingAndTheNextOneWorks)
{
    writeFile("out.txt", "precious");
    EXPECT_EQ(printTo("AA"), ResultatEdition::NonLancee);
    EXPECT_TRUE(user.errors.value(0).startsWith(programText(u"E00008")));
    EXPECT_EQ(contentOf("out.txt"), "precious");

    useMask("block 0\nrow | {1.1 integer}");
    EXPECT_EQ(printTo("AA", "/dev/full"), ResultatEdition::Arretee);
    rows = 5000;
    EXPECT_EQ(printTo("WD", "/dev/full"), ResultatEdition::Arretee);
    EXPECT_EQ(user.errors.count(programText(u"IMPDSK")), 2);
    rows = 1000;
    for (const char* code : {"AA", "WD"}) {
        const LittleRoom room(2000);
        EXPECT_EQ(printTo(code, "out.txt"), ResultatEdition::Arretee);
        EXPECT_EQ(contentOf("out.txt"), "precious");
    }

    printHooks().CrochetChoixImprimante = [](OutputChoice&) { return false; };
    EXPECT_EQ(printTo("ZZ"), ResultatEdition::NonLancee);

    levels[0].choixBlocs = [&] { return row < 9 ? Blocs{0} : throw std::runtime_error("no"); };
    EXPECT_EQ(printTo("WD", ""), ResultatEdition::Arretee);
    for (const auto& [code, append] : {std::pair{"AA", true}, {"AA", false}, {"WD", false}}) {
        options.output = {.code = code, .fileName = "out.txt", .append = append, .nameGiven = true};
        EXPECT_EQ(launch(), ResultatEdition::Arretee);
        EXPECT_EQ(contentOf("out.txt"), "precious");
        EXPECT_EQ(QDir().entryList({"out.txt*"}).size(), 1);
    }
    EXPECT_THAT(temporaryFiles(), IsEmpty());

    rows = 1;
    EXPECT_EQ(printed("AA").trimmed(), "1");
}

TEST_F(JobTest, OptionsServeOneJob)
{
    useMask("forms sheet\nblock 0\nline \"{date}\"");
    options.date = JourDepuisDate(5, 2, 2031);
    EXPECT_EQ(printed("AA"), "05/02/2031\r\n");

    OutputChoice asked;
    printHooks().CrochetChoixImprimante = [&](OutputChoice& choice) {
        asked = choice;
        choice.code = "AA";
        choice.settings.peripherique = "choisie";
        return true;
    };
    user.file = "second";
    const auto caller = std::make_shared<int>();
    options.factory = [caller](NotificationImpression&) {};
    EXPECT_EQ(launch("ESSAI;P;L66;TTitre"), ResultatEdition::Faite);
    EXPECT_EQ(caller.use_count(), 1) << "it may refer to what its caller has left";
    EXPECT_EQ(asked.leastLines, 66);
    EXPECT_EQ(asked.title, "Titre");
    EXPECT_EQ(contentOf("second.TXT"), QDate::currentDate().toString("dd/MM/yyyy\r\n").toLatin1());
    EXPECT_EQ(IMPRESS_DonneParametresImpression().peripherique, "choisie");
}

TEST_F(JobTest, FieldsAreFoundByNameAndAnUnknownOneStopsThePrint)
{
    // A name of this length would make a line that reads as text.
    const QString longName(39, u'x');
    F_COL convention;
    convention.CO_Code = "BTP";
    NamedValues names;
    names.bindRecord(convention);
    names.bind(longName, row);
    const auto print = [&](const QString& fields) {
        useMask("forms text\nblock 0\nline \"" + fields + '"');
        return IMPRESS_LanceEdition(
            "ESSAI", std::cref(names),
            {.levels = levels,
             .output = {.code = TextFile, .fileName = "out.txt", .nameGiven = true}});
    };

    EXPECT_EQ(print("{total integer 2}"), ResultatEdition::Arretee);
    ASSERT_EQ(user.errors.size(), 1);
    EXPECT_TRUE(user.errors[0].contains("total"));
    EXPECT_FALSE(QFile::exists("out.txt"));

    EXPECT_EQ(print("{F_COL.CO_Code text 4}{" + longName + " integer 2}"), ResultatEdition::Faite);
    EXPECT_EQ(contentOf("out.txt").trimmed(), "BTP  1");
}

TEST(MaskCompiler, NamesTheFaultyLine)
{
    const std::pair<QString, QString> cases[] = {
        {"block 0\nrow shiny | a", "x.mask:2: unknown style"},
        {"block 64", "x.mask:1: \"64\" is not a number"},
        {"columns 100 100", "x.mask:1: the columns do not fit"},
        {"columns 10 10\nblock 0\n\nrow | a | b | c", "x.mask:4: the row has more cells"},
        {"block 0\nrow | {1.2 money}", "x.mask:2: \"money\" is none of"},
        {"block 0\nrow | {F_COL.CO_Titre text}", "x.mask:2: \"F_COL.CO_Titre\" is no field"},
        {"block 0\nrow | ≠", "x.mask:2: \"≠\" has a character outside"},
        {"block 0\nlevel 1\nblock 0", "x.mask:2: this level has no \"end\""},
        {"block 0 height=280", "x.mask:1: the block can never fit"},
        {"forms text\nblock 0\nline \"" + QString(134, 'x') + '"', "x.mask:3: a text is longer"},
        {"forms text\nblock 0\nline \"{1.1 text}\"", "x.mask:3: a field on a line"},
    };
    for (const auto& [source, start] : cases) {
        EXPECT_THAT([&] { compileMask(source, "x.mask"); },
                    testing::ThrowsMessage<SourceError>(testing::StartsWith(start.toStdString())));
    }
}

} // namespace
} // namespace ravo::test
