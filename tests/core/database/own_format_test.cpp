// What is particular to the program's own files. contract_test.cpp has what all back ends share.
#include "core/database/own-format/own_files.h"

#include "core/platform/switches.h"
#include "core/runtime/stored_types.h"
#include "support/core/child_process.h"
#include "support/core/recorded_interaction.h"
#include "support/core/sandbox.h"
#include "support/database/damage.h"

#include <random>

namespace ravo {
namespace {

using test::contentOf;
using test::writeFile;

// The name's key is too long for the index, which keeps the pages small and the tree deep.
struct Item {
    RecordPosition position;
    ShortString<250> name;
    Day date;
    Real amount;
};

constexpr FieldDescription itemFields[] = {{"name", FieldType::String, 4, 251},
                                           {"date", FieldType::Date, 255, 2},
                                           {"amount", FieldType::Real, 257, 8}};
constexpr KeySegment byName[] = {{0}};
constexpr KeySegment byDateThenAmountDown[] = {{1}, {2, true}};
constexpr IndexDescription itemIndexes[] = {{byName}, {byDateThenAmountDown}};
constexpr TableDescription itemTable{
    .name = "ITEM", .bufferSize = sizeof(Item), .fields = itemFields, .indexes = itemIndexes};
constexpr TableDescription shortTable{.name = "ITEM",
                                      .bufferSize = 255,
                                      .fields = std::span(itemFields).first(1),
                                      .indexes = std::span(itemIndexes).first(1)};

class OwnFormat : public testing::Test {
protected:
    File<Item> file;

    void create(int capacity, bool exclusive = false)
    {
        const LibraryMember members[] = {{"ITEM", &itemTable}, {"SHORT", &shortTable}};
        writeFile("A.BBL", structureLibrary(members));
        ASSERT_TRUE(opened(SCREERFICHIER("A.BBL", "ITEMS", "ITEM", capacity)));
        ASSERT_TRUE(opened(SOUVRIR(file, "ITEMS", exclusive)));
    }

    Status add(const QString& name, DayNumber date = 0, double amount = 0)
    {
        *file = {{}, name, date, amount};
        return SCREER(file);
    }

    static QStringList names(const RecordFile& any, int index = 1)
    {
        struct Head {
            RecordPosition position;
            ShortString<250> name;
        };
        QStringList all;
        for (const Head& item : records(any.as<Head>(), index))
            all << item.name;
        return all;
    }
};

TEST_F(OwnFormat, TheFileHasItsDocumentedLayout)
{
    create(3);
    ASSERT_TRUE(written(add("é", -1, -2.0)));
    const QByteArray bytes = contentOf("ITEMS");
    EXPECT_EQ(bytes.left(14), "UZORVA03080693");
    EXPECT_EQ(bytes.mid(14, 10).toHex(' '), "0c 00 04 00 00 55 08 00 00 2e");
    // 7 blocks, highest record 1, none free, capacity 3; then index 0: base 3, one page.
    EXPECT_EQ(bytes.mid(2048, 24).toHex(), "00000007000001000000000003"
                                           "0000000300000100000000");
    EXPECT_EQ(bytes.mid(3072, 2).toHex(), "e900");
    EXPECT_EQ(bytes.mid(3072 + 250, 10).toHex(), "7fff3fffffffffffffff");
    EXPECT_EQ(bytes.mid(5 * 1024, 3), QByteArray("\0\1E", 3));
    EXPECT_EQ(bytes.size(), 8 * 1024);
}

TEST_F(OwnFormat, ADeepTreeWithTruncatedKeysStaysSorted)
{
    create(600, true);
    std::mt19937 random(7);
    std::multimap<QString, RecordNumber> expected;
    for (int step = 0; step < 4000; ++step) {
        const bool growing = step < 2500 ? random() % 3 != 0 : random() % 4 == 0;
        if (expected.empty() || (growing && expected.size() < 600)) {
            const QString name = QString(220, 'X') + QString::number(random() % 900);
            ASSERT_TRUE(written(add(name)));
            expected.emplace(name, file.recordNumber());
        } else {
            const auto victim = std::next(expected.begin(), random() % expected.size());
            file.setRecordNumber(victim->second);
            ASSERT_TRUE(written(SDETRUIRE(file)));
            expected.erase(victim);
        }
        if (step % 250 == 249) {
            QStringList sorted;
            std::ranges::copy(expected | std::views::keys, std::back_inserter(sorted));
            ASSERT_EQ(names(file), sorted);
        }
    }
}

TEST_F(OwnFormat, TheLowestDeletedNumberIsGivenOutAgain)
{
    create(5);
    for (const char* name : {"a", "b", "c", "d"})
        ASSERT_TRUE(written(add(name)));
    for (const RecordNumber number : {3, 2}) {
        file.setRecordNumber(number);
        ASSERT_TRUE(written(SDETRUIRE(file)));
    }
    EXPECT_EQ(SAVANCER(file, 1), Status::Read);
    EXPECT_EQ(file->name.text(), "a");
    EXPECT_EQ(readRecord(file, 2), Status::Read);
    EXPECT_EQ(file.recordNumber(), 4u);
    ASSERT_TRUE(written(add("a")));
    EXPECT_EQ(file.recordNumber(), 2u);
}

TEST_F(OwnFormat, AFullFileGrowsAndNeverShrinks)
{
    create(2);
    ASSERT_TRUE(written(add("b", 5, 1)) && written(add("a", 5, 2)));
    EXPECT_EQ(add("c", -5), Status::Full);
    EXPECT_TRUE(VARINST_CreeAvecExtension(file));
    EXPECT_TRUE(opened(SAGRANDIR(file, 499)));
    EXPECT_EQ(SFINFO(file).freePlaces, 497);
    EXPECT_TRUE(opened(SREINDEXER(file)));
    EXPECT_EQ(names(file, 2), (QStringList{"c", "a", "b"}));
    EXPECT_EQ(contentOf("ITEMS").size(), SBLOCSNECESSAIRES(file, 500) * 1024);
}

TEST_F(OwnFormat, ReshapingKeepsEveryRecord)
{
    create(4);
    ASSERT_TRUE(written(add("c", 1, 9)) && written(add("b", 2, 3)) && written(add("a", 3, 5)));
    SFERMER(file);
    const int amountField[] = {3};
    ASSERT_TRUE(opened(SAJOUTERINDEX("ITEMS", amountField)) && opened(SOUVRIR(file, "ITEMS")));
    EXPECT_EQ(names(file, 3), (QStringList{"b", "a", "c"}));
    SFERMER(file);

    for (const char* member : {"SHORT", "ITEM"}) {
        const RecordFile any;
        ASSERT_TRUE(opened(SREORGANISER("A.BBL", "ITEMS", member)) &&
                    opened(SOUVRIR(any, "ITEMS")));
        EXPECT_EQ(names(any), (QStringList{"a", "b", "c"})) << member;
    }
    EXPECT_TRUE(opened(SREORGANISER("A.BBL", "ITEMS", "ITEM", [](int, int) { ADD_FAILURE(); })));
    EXPECT_EQ(QDir().entryList(QDir::Files), (QStringList{"A.BBL", "ITEMS"}));
}

TEST_F(OwnFormat, AFileLeftByAKilledProgramIsMended)
{
    for (const bool exclusive : {true, false}) {
        create(4);
        SFERMER(file);
        test::ChildProcess other([&](auto ready) {
            SOUVRIR(file, "ITEMS", exclusive);
            SBLOQUER(file, true);
            if (written(add("b")) && written(add("a")))
                ready();
        });
        ASSERT_TRUE(other.isReady());
        other.kill();
        EXPECT_EQ(SOUVRIR(file, "ITEMS", exclusive),
                  exclusive ? Status::NeedsReindexing : Status::None);
        ASSERT_TRUE(opened(SOUVRIRREPARER(file, "ITEMS", exclusive)));
        EXPECT_EQ(names(file), (QStringList{"a", "b"}));
        SFERMER(file);
    }
}

TEST_F(OwnFormat, AFatalErrorWritesTheIndexesBackBeforeItEndsTheProgram)
{
    create(4);
    SFERMER(file);
    const test::ChildProcess failing([&](auto) {
        SOUVRIR(file, "ITEMS", true);
        if (written(add("b")) && written(add("a")))
            SPREMIERE(File<Item>(), 1); // a closed file
    });

    ASSERT_TRUE(opened(SOUVRIR(file, "ITEMS")));
    EXPECT_EQ(names(file), (QStringList{"a", "b"}));
}

TEST_F(OwnFormat, WorkstationsSeeEachOthersWritesAndLocks)
{
    create(4);
    ASSERT_TRUE(written(add("b")));
    test::ChildProcess other([](auto ready) {
        const File<Item> his;
        SOUVRIR(his, "ITEMS");
        his->name = "a";
        if (written(SCREER(his)) && SLOCK(his) == Status::Done)
            ready();
    });
    ASSERT_TRUE(other.isReady());
    EXPECT_EQ(SRECULER(file, 1), Status::Read);
    EXPECT_EQ(SLOCK(file), Status::Locked);
    other.kill();
    EXPECT_EQ(SLOCK(file), Status::Done);
}

TEST_F(OwnFormat, ADamagedFileIsRefusedUnchanged)
{
    create(50);
    ASSERT_TRUE(written(add("a")));
    SFERMER(file);
    const QByteArray sound = contentOf("ITEMS");
    const auto with = [&](int offset, const char* hex) {
        const QByteArray bytes = QByteArray::fromHex(hex);
        return QByteArray(sound).replace(offset, bytes.size(), bytes);
    };
    const std::pair<QByteArray, Status> cases[] = {
        {"", Status::BadSignature},
        {with(0, "00"), Status::BadSignature},
        {sound.left(9000), Status::BadLayout},
        {with(18, "0009"), Status::BadLayout},
        {with(1024, "ff"), Status::BadLayout},
        {with(2052, "ffffff"), Status::BadLayout},
    };
    for (const auto& [content, status] : cases) {
        writeFile("ITEMS", content);
        EXPECT_EQ(SOUVRIR(file, "ITEMS"), status);
        EXPECT_EQ(contentOf("ITEMS"), content);
    }

    test::RecordedInteraction user;
    writeFile("ITEMS", sound.left(16 * 1024).leftJustified(sound.size(), '\xFF'));
    ASSERT_TRUE(opened(SOUVRIR(file, "ITEMS")));
    EXPECT_EQ(SPREMIERE(file, 1), Status::Failed);
    EXPECT_EQ(user.errors.size(), 1);
}

TEST_F(OwnFormat, ARecordThatLostItsKeyIsDamageToAWalkAndToADeletion)
{
    create(3);
    ASSERT_TRUE(written(add("b")) && written(add("c")) && written(add("d")));
    const int second = SDIMENSIONS(file).dataOffset + SDIMENSIONS(file).recordLength;
    SFERMER(file);
    test::RecordedInteraction user;
    for (const char* name : {"a", "e"}) {
        writeFile("ITEMS", contentOf("ITEMS").replace(second, 1, name));
        ASSERT_TRUE(opened(SOUVRIR(file, "ITEMS")));
        EXPECT_EQ(SPREMIERE(file, 1), Status::Read);
        EXPECT_EQ(SAVANCER(file, 1), Status::Failed);
        file.setRecordNumber(2);
        EXPECT_EQ(SDETRUIRE(file), Status::Failed);
        EXPECT_EQ(std::exchange(user.errors, {}).size(), 2);
        SFERMER(file);
    }
}

TEST_F(OwnFormat, AnIndexThatLostRecordsIsDamageAndNotAShorterList)
{
    create(50);
    ASSERT_TRUE(written(add("a")) && written(add("b")) && written(add("c")));
    SFERMER(file);
    const QByteArray sound = contentOf("ITEMS");
    test::RecordedInteraction user;
    // The root of an index begins with its number of entries.
    for (const char* entries : {"0000", "0002"}) {
        QByteArray damaged = sound;
        for (qsizetype block = damaged.size() - 1024; block > 0; block -= 1024) {
            if (damaged.mid(block, 2) == QByteArray::fromHex("0003"))
                damaged.replace(block, 2, QByteArray::fromHex(entries));
        }
        writeFile("ITEMS", damaged);
        ASSERT_TRUE(opened(SOUVRIR(file, "ITEMS")));
        Status status = SPREMIERE(file, 1);
        while (hasRecord(status))
            status = SAVANCER(file, 1);
        EXPECT_EQ(status, Status::Failed);
        EXPECT_EQ(std::exchange(user.errors, {}).size(), 1);
        if (QByteArrayView(entries) == "0000") { // or what is there could be made again
            EXPECT_EQ(add("a"), Status::Failed);
            EXPECT_EQ(std::exchange(user.errors, {}).size(), 1);
        }
        ASSERT_TRUE(opened(SREINDEXER(file)));
        EXPECT_EQ(names(file), QStringList({"a", "b", "c"}));
        SFERMER(file);
    }
}

TEST_F(OwnFormat, ACutOrAlteredFileNeverHangsNorEndsTheProgram)
{
    constexpr int capacity = 20;
    create(capacity);
    for (int i = 0; i < capacity - 2; ++i)
        ASSERT_TRUE(written(add(QString::number(i * 7 % 11), DayNumber(i))));
    ASSERT_TRUE(found(readRecord(file, 4)) && written(SDETRUIRE(file)));
    SFERMER(file);

    setArguments({"/FAST"});
    test::RecordedInteraction user;
    int reported = 0;
    test::forEachDamage(contentOf("ITEMS"), 1500, [&](const QByteArray& content) {
        SFERMER(file);
        writeFile("ITEMS", content);
        if (!opened(SOUVRIR(file, "ITEMS")))
            return;
        user.errors.clear();
        if (!test::walksEndWithin(capacity, file)) {
            ++reported;
            EXPECT_FALSE(user.errors.isEmpty());
        }
        add("nouveau");
        for (RecordNumber number = 1; number <= capacity; number += 2) {
            file.setRecordNumber(number);
            const Status status = SDETRUIRE(file);
            EXPECT_TRUE(status != Status::Failed || !user.errors.isEmpty());
        }
    });
    EXPECT_GT(reported, 50);

    test::forEachDamage(contentOf("A.BBL"), 200, [&](const QByteArray& content) {
        writeFile("A.BBL", content);
        if (opened(SCREERFICHIER("A.BBL", "OTHER", "ITEM", capacity))) {
            EXPECT_TRUE(opened(SOUVRIR(RecordFile(), "OTHER")));
        }
    });
}

TEST_F(OwnFormat, TheOlderHeaderIsConvertedOnOpening)
{
    create(3);
    ASSERT_TRUE(written(add("a")));
    SFERMER(file);
    const QByteArray current = contentOf("ITEMS");
    QByteArray header = current.mid(2050, 11);
    for (int index = 0; index < 3; ++index)
        header += current.mid(2048 + 13 + 11 * index + 2, 9);
    QByteArray older = QByteArray(current).replace(2048, 46, header.leftJustified(46, '\0'));
    older.replace(0, 14, "UZORVA02191187")[23] = char(header.size());
    writeFile("ITEMS", older);
    ASSERT_TRUE(opened(SOUVRIR(file, "ITEMS")));
    EXPECT_EQ(contentOf("ITEMS"), current);
}

} // namespace
} // namespace ravo
