#include "core/forms/format_files.h"
#include "support/core/recorded_interaction.h"
#include "support/core/sandbox.h"

namespace ravo {
namespace {

using test::writeFile;

TEST(LineReader, EndsLinesAtCrLfOnly)
{
    LecteurLignes reader("X\rY\nZ\r\n\r\n" + QByteArray(300, 'a') + "\r\nB\r\nunfinished");
    EXPECT_EQ(reader.LitLigne(), "X\rY\nZ");
    EXPECT_EQ(reader.LitLigne(), "");

    LecteurLignes ahead = reader;
    EXPECT_EQ(ahead.LitLigne(), QByteArray(133, 'a'));
    EXPECT_EQ(ahead.LitLigne(), "B");
    EXPECT_FALSE(ahead.LitLigne());
    EXPECT_TRUE(ahead.finDeFichier());
    EXPECT_EQ(reader.LitLigne(), QByteArray(133, 'a'));

    ahead.Rembobine();
    EXPECT_EQ(ahead.LitLigne(), "X\rY\nZ");
}

TEST(LineReader, ADescriptorMayHoldCrLf)
{
    const QByteArray field = '@' + QByteArray(17, '\0') + "\r\n" + QByteArray(6, '\0');
    LecteurLignes reader("@X\r\n" + field + "\r\n", LecteurLignes::WithDescriptors);
    EXPECT_EQ(reader.LitLigne(), "@X");
    EXPECT_EQ(reader.LitLigne(), field);
}

TEST(FormatFiles, TheDestinationChoosesTheDescription)
{
    for (const char* name : {"ETATS/JOURNAL.DTN", "ETATS/JOURNAL.DTB", "Newetats/journal.for",
                             "imports/journal.dti", "etatsw/journal.dtw"})
        writeFile(name, QByteArray(name) + "\r\n");
    const auto firstLine = [](DemandeFichierEtat demande) {
        auto reader = IOEDIT_OuvreFichierEtat(demande);
        return reader ? *reader->LitLigne() : QByteArray();
    };

    test::RecordedInteraction user;
    EXPECT_EQ(firstLine({"journal", 8}), "ETATS/JOURNAL.DTB");
    EXPECT_EQ(IOEDIT_Lettre(), u'B');
    EXPECT_EQ(firstLine({"journal", 24}), "Newetats/journal.for");
    EXPECT_EQ(firstLine({.nom = "journal", .genreSortie = 24, .formulaireStandard = true}),
              "ETATS/JOURNAL.DTN");
    EXPECT_EQ(firstLine({.nom = "journal", .genreSortie = 25, .selecteur = 0}),
              "etatsw/journal.dtw");
    EXPECT_EQ(firstLine({.nom = "journal", .importation = true}), "imports/journal.dti");
    EXPECT_TRUE(user.errors.isEmpty());

    writeFile("secret.dtn", "x\r\n");
    EXPECT_EQ(firstLine({"absent"}), "");
    EXPECT_EQ(firstLine({"../secret"}), "");
    EXPECT_EQ(firstLine({.nom = "journal", .selecteur = 0}), "");
    EXPECT_EQ(user.errors.size(), 3);
}

TEST(FormatFiles, OemFormatsAreConverted)
{
    writeFile("PARAMIMPEXP.INI", "[Export Formats fixes]\r\nSAL=ANSI\r\n"
                                 "[Import Formats fixes]\r\nsal = OEM\r\n");
    EXPECT_FALSE(IOEDIT_EstAnsi(true, false, "SAL"));
    EXPECT_TRUE(IOEDIT_EstAnsi(false, false, "SAL"));
    EXPECT_TRUE(IOEDIT_EstAnsi(true, true, "SAL"));

    writeFile("a.txt", "\x82t\x82\r\n");
    ASSERT_TRUE(IOEDIT_ConvertitFichier(true, "a.txt", IOEDIT_NomAnsi("a.txt")));
    EXPECT_EQ(test::contentOf("a.txtANSI"), "\xe9t\xe9\r\n");
    ASSERT_TRUE(IOEDIT_ConvertitFichier(false, "a.txtANSI", "a.txtANSI"));
    EXPECT_EQ(test::contentOf("a.txtANSI"), test::contentOf("a.txt"));
    EXPECT_FALSE(IOEDIT_ConvertitFichier(true, "absent", "b.txt"));
}

} // namespace
} // namespace ravo
