#include "core/printing/file_dialogs.h"
#include "core/printing/mask/form_object.h"
#include "core/printing/mask/mask.h"
#include "core/printing/output/spool_reader.h"
#include "core/runtime/texts.h"
#include "job_fixture.h"
#include "support/core/little_room.h"

namespace ravo::test {
namespace {

TEST_F(JobTest, AStoredPrinterGivesItsSequencesAndPlainCharacters)
{
    const std::vector<Destination> standard = allDestinations();
    ASSERT_TRUE(createPrinterFiles());
    EXPECT_EQ(allDestinations(), standard);

    Destination printer{"07", "Matricielle", DestinationType::TextFile,
                        Conversion::NoAccentsNoFrames, 66};
    printer.sequences = {{0, "<\xE9>"}, {4, "["}, {5, "]"}, {6, "\f"}, {7, "\n"}, {60, "mine"}};
    ASSERT_TRUE(saveDestination(printer));
    useMask("forms text\nblock 0\nline \"{sequence0}│É─ç┼\"");
    EXPECT_EQ(printed("07"), "[<é>!E-c+\n\f]");

    printer.sequences.erase(60);
    ASSERT_TRUE(saveDestination(printer));
    EXPECT_EQ(findDestination("07"), printer);
    ASSERT_TRUE(deleteDestination("07"));
    EXPECT_EQ(allDestinations(), standard);
}

TEST_F(JobTest, AMaskThatAsksForNoRecordIsRefusedRatherThanRunForEver)
{
    writeFile("ETATS/essai.DTB", "text\r\n@X\r\nunfinished");
    EXPECT_EQ(printTo("AA"), ResultatEdition::NonLancee);
    EXPECT_EQ(user.errors.size(), 1);
}

TEST_F(JobTest, ACutMaskIsRefusedAndADamagedOneComesToAnEnd)
{
    useMask("heading\nrow | Titre\nblock 0\nrow | {1.1 integer}\nlevel 1\nblock 0\nrow | Enfant\n"
            "end\nblock 1\nrow | Suite\nsummary\nrow | Total");
    rows = 3;
    int child = 0;
    levels[1].lectureFiche = [&](DemandeFiche mode) { return next(mode, child, 40); };
    const LittleRoom room(5'000'000);
    for (const auto& [code, form] : {std::pair{"WD", MaskForm::Page}, {"01", MaskForm::Text}}) {
        const QString path = productPath(maskFormPath("ESSAI", form));
        const QByteArray whole = contentOf(path);
        const auto run = [&, code = code](const QByteArray& mask) {
            writeFile(path, mask);
            user.errors.clear();
            options.output.settings = {
                .optionSortie = true, .mode = ModeSortie::Spool, .ouvreResultat = false};
            const ResultatEdition result = printTo(code);
            EXPECT_FALSE(user.errors.contains(programText(u"IMPDSK")));
            return result == ResultatEdition::Faite;
        };
        ASSERT_TRUE(run(whole));
        for (qsizetype kept = 0; kept < whole.lastIndexOf("\r\n@X"); kept += 13) {
            EXPECT_FALSE(run(whole.left(kept))) << kept;
            EXPECT_EQ(user.errors.size(), 1) << kept;
        }
        // The bytes that steer: the height, the kind, the step, the level and the number.
        for (qsizetype line = 0; line >= 0; line = whole.indexOf("\n@", line + 1)) {
            for (const int offset : {5, 11, 12, 13, 14}) {
                for (const int flipped : {0x01, 0x02}) {
                    QByteArray altered = whole.leftJustified(line + offset + 1);
                    altered[line + offset] = char(altered[line + offset] ^ flipped);
                    SCOPED_TRACE(line + offset);
                    run(altered);
                }
            }
        }
    }
}

TEST(MaskFile, LongLinesAreCutAndOneLengthIsAlwaysText)
{
    const Mask mask =
        Mask::read(QByteArray(200, 'a') + "\r\n@" + QByteArray(64, 'b') + "\r\nlost", false);
    ASSERT_EQ(mask.lines.size(), 2u);
    EXPECT_EQ(mask.lines[0].text.size(), 133);
    EXPECT_EQ(mask.lines[1].type, MaskLine::Text);
}

TEST(SpoolFile, HoldsMorePagesThanItsHeaderCanSay)
{
    constexpr int pages = 100'100;
    QByteArray spool = EnteteSpool{.pageCounter = pages + 1}.encode();
    for (int page = 1; page <= pages; ++page)
        spool.append("page ").append(QByteArray::number(page)).append(LineEnd).append(SpoolPageEnd);
    EXPECT_TRUE(SpoolReader::isWhole(spool));
    writeFile("long.spo", spool);

    SpoolReader reader;
    ASSERT_TRUE(reader.open("long.spo"));
    ASSERT_EQ(reader.pageCount(), pages);
    EXPECT_EQ(std::get<QByteArray>(reader.page(pages).value().items.at(0)), "page 100100");
    EXPECT_FALSE(reader.cutShort());
}

TEST(FormRecords, SizesAndColours)
{
    EXPECT_EQ(FORM_TailleObjet(0, 1.015), 194);
    EXPECT_EQ(FORM_TailleObjet(0, 2.5), 0);
    EXPECT_EQ(FORM_TailleObjet(2, 1.0), 87);
    EXPECT_EQ(CouleurIndice(10), 0x02FFFFFFu);
    EXPECT_EQ(CouleurIndice(19), 0x01000013u);
    EXPECT_EQ(CouleurIndice(255), 255u);
}

TEST(FileDialogs, StartFromAFolderThatExistsWithTheFilterOfTheName)
{
    struct User : UserInteraction {
        FileRequest asked;
        std::optional<QString> chooseFile(const FileRequest& request) override
        {
            asked = request;
            return request.kind == FileRequest::Folder ? std::optional<QString>("/tmp")
                                                       : std::nullopt;
        }
    } user;
    const InteractionScope scope(user);

    QString name = "/no/such/folder/sepa.XML";
    EXPECT_FALSE(DemandeNomFichier(ModeFichier::Enregistrer, name));
    EXPECT_EQ(name, "/no/such/folder/sepa.XML");
    EXPECT_EQ(user.asked.start, RepertoireCourant() + "sepa.XML");
    EXPECT_TRUE(user.asked.filter.startsWith("Fichiers XML"));
    name.clear();
    DemandeNomFichier(ModeFichier::Ouvrir, name);
    EXPECT_TRUE(user.asked.filter.startsWith("Fichiers Texte"));
    EXPECT_TRUE(SAISIVOL_ChoisitDossier(name));
    EXPECT_EQ(name, "/tmp/");
}

} // namespace
} // namespace ravo::test
