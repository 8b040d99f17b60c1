#include "core/runtime/file_names.h"
#include "core/runtime/handle_pool.h"
#include "core/runtime/mask_container.h"
#include "core/runtime/text_reader.h"

#include "support/core/child_process.h"
#include "support/core/little_room.h"
#include "support/core/sandbox.h"

#include <sys/resource.h>

#include <QDir>

namespace ravo {
namespace {

using test::contentOf;
using test::writeFile;

TEST(Files, AWriteToAFullDeviceFails)
{
    SystemFile full;
    ASSERT_TRUE(full.ResetF("/dev/full"));
    EXPECT_FALSE(full.PutF("x", 1));
    EXPECT_EQ(fileErrorText(), "Le disque est plein.");
}

TEST(Files, AShortWriteFailsAndACopyLeavesItsTargetWhole)
{
    writeFile("source", QByteArray(100'000, 's'));
    writeFile("target", "old");
    {
        const test::LittleRoom room(50'000);
        SystemFile file;
        EXPECT_FALSE(file.create("big") && file.PutF(contentOf("source"), 100'000));
        EXPECT_FALSE(VARINST_CopieFichier("source", "target"));
    }
    EXPECT_FALSE(VARINST_CopieFichier("missing", "target"));
    EXPECT_EQ(contentOf("target"), "old");
    EXPECT_TRUE(VARINST_CopieFichier("source", "target"));
    EXPECT_EQ(contentOf("target"), contentOf("source"));
}

TEST(Files, AFileWhoseLastBlockFindsNoRoomReplacesNothing)
{
    writeFile("target", "old");
    const test::LittleRoom room(4096);
    for (const int size : {4097, 12'000, 100'000}) {
        EXPECT_FALSE(replaceFile("target", QByteArray(size, 'n'))) << size;
        EXPECT_EQ(fileErrorText(), "Le disque est plein.");
        EXPECT_EQ(contentOf("target"), "old");
    }
    EXPECT_EQ(QDir().entryList({"target*"}).size(), 1);
}

TEST(Files, ARenameReplacesOnlyWhenAskedAndWhenItWorks)
{
    writeFile("new", "new");
    writeFile("target", "old");
    EXPECT_FALSE(DISQUE_Renomme("missing", "target", true));
    EXPECT_FALSE(DISQUE_Renomme("new", "target", false));
    EXPECT_EQ(contentOf("target"), "old");
    EXPECT_TRUE(DISQUE_Renomme("new", "tar get", true));
    EXPECT_EQ(contentOf("target"), "new");
}

TEST(Files, ALockedRangeIsRefusedUntilItsProcessIsKilled)
{
    writeFile("shared", "");
    test::ChildProcess other([](auto ready) {
        if (DISQUE_Verrouille(DISQUE_Ouvre("shared"), 10, 5))
            ready();
    });
    ASSERT_TRUE(other.isReady());
    SystemFile file;
    ASSERT_TRUE(file.ResetF("shared"));
    EXPECT_FALSE(file.lock(14));
    EXPECT_TRUE(file.lock(15));
    other.kill();
    EXPECT_TRUE(file.lock(14));
}

TEST(HandlePool, NamesIgnoreCaseSeparatorAndBlanks)
{
    writeFile("UTIL/A.TMP", "abc");
    EXPECT_EQ(DISQUE_OuvreNomExact("util\\a .tmp"), 0);
    const int number = DISQUE_Ouvre("util\\a .tmp");
    char bytes[8];
    EXPECT_EQ(DISQUE_Lit(number, bytes, 8), 3);
    EXPECT_EQ(DISQUE_Lit(number, bytes, 8), 0);
    EXPECT_EQ(ResultatFichier(), FinDeFichier);
    EXPECT_TRUE(DISQUE_Ferme(number));
    EXPECT_THAT(DOS_ChercheFichiers("Util\\*.tmp"), testing::SizeIs(1));
}

TEST(HandlePool, TheOpeningBeyondTheLimitIsAnError)
{
    writeFile("a", "");
    std::set<int> numbers;
    for (int i = 0; i < TailleTableHandles; ++i)
        numbers.insert(DISQUE_Ouvre("a"));
    EXPECT_EQ(*numbers.begin(), 1);
    EXPECT_EQ(std::ssize(numbers), TailleTableHandles);
    EXPECT_EQ(DISQUE_Ouvre("a"), 0);
    EXPECT_NE(ResultatFichier(), 0);
    DISQUE_Ferme(7);
    EXPECT_EQ(DISQUE_Ouvre("a"), 7);
    std::ranges::for_each(numbers, DISQUE_Ferme);
}

TEST(TextReader, LinesEndAtCarriageReturnsOnly)
{
    writeFile("a.txt", "un\r\ndeux\rx\ny\r\ntrop longue\r\nfin");
    LecteurTexte reader("a.txt", 4);
    for (const char* line : {"un", "deux", "x", "y", "trop", "fin"})
        EXPECT_EQ(reader.LitLigne(), line);
    EXPECT_FALSE(reader.LitLigne());
}

TEST(TextReader, DeletesItsCopyButNeverTheSource)
{
    writeFile("a.txt", "a");
    writeFile("work/b.txt", "b");
    EXPECT_EQ(LecteurTexte("a.txt", 255, "work").LitLigne(), "a");
    EXPECT_EQ(LecteurTexte("work/b.txt", 255, "work").LitLigne(), "b");
    EXPECT_EQ(QDir("work").entryList(QDir::Files), QStringList{"b.txt"});
}

TEST(MaskContainer, ChecksItsOffsets)
{
    const QByteArray head = QByteArray::fromHex("0200") + QByteArray(32, '\0');
    writeFile("A.MAS", head + QByteArray::fromHex("3200000002000100 3200000002000200") + "abc");
    const auto container = ConteneurMasques::open("a.mas");
    ASSERT_TRUE(container && container->masque(1));
    EXPECT_EQ(container->masque(1)->fieldTable, "c");
    EXPECT_FALSE(container->masque(2));
    writeFile("A.MAS", head);
    EXPECT_FALSE(ConteneurMasques::open("A.MAS"));
}

} // namespace
} // namespace ravo
