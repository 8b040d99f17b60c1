// Upgrading a base on a server, whatever happens meanwhile.
#include "core/database/engine_errors.h"
#include "core/database/transaction.h"
#include "support/core/recorded_interaction.h"
#include "support/database/sql_server.h"
#include "support/database/test_dictionary.h"
#include "support/database/write_faults.h"

namespace ravo::test {
namespace {

// The employee as version 1.0 stored him: no index, no hiring date, and other names and sizes.
struct OldEmployee {
    RecordPosition NoEnreg;
    ShortString<6> Matricule;
    ShortString<24> Nom;
    Int32 Numero;
    UInt16 Chef;
    Int32 Salaire;

    static const TableDescription& table()
    {
        using enum FieldType;
        static constexpr FieldDescription fields[] = {
            {"Matricule", String, 4, 7},
            {"Nom", String, 11, 25},
            {.name = "Numero", .type = Integer, .offset = 36, .size = 4, .counter = true},
            {"Chef", Code, 40, 2},
            {"Salaire", Integer, 42, 4}};
        static constexpr TableDescription table{"F_SAL", "", "", "", 10, 5, sizeof(OldEmployee),
                                                fields,  {}};
        return table;
    }
};

// It has no file of lines, and one that has gone since.
const Dictionary& oldDictionary()
{
    static const TableDescription gone{
        "F_PARTI", "", "", "", 12, 0, sizeof(TestChild), TestChild::table().fields, {}};
    static const TableDescription* tables[] = {&OldEmployee::table(), &TestChild::table(), &gone};
    static const Dictionary old{"VRD1", 1024, fileVersion(1, 0), tables,
                                testDictionary().configuration};
    return old;
}

class ServerUpgrade : public testing::Test, public SqlServer {
protected:
    ServerUpgrade()
    {
        const auto file = openFile<OldEmployee>();
        for (const char* code : {"A", "B", "C", "D"}) {
            *file = {{}, code, "Un nom de vingt-quatre c", 0, 7, 1500};
            EXPECT_TRUE(written(SCREER(file)));
        }
        for (const RecordNumber number : {2, 4})
            EXPECT_TRUE(found(readRecord(file, number)) && written(SDETRUIRE(file)));
        GSOC_Initialise(testDictionary());
        company.reopen();
    }

    QString sql(const QString& statement) const { return runSql("DEMO", statement).toString(); }
    static bool upgrade() { return GSOC_MetAJourBases(nullptr, allFileTypes, false); }

    void expectStillOld()
    {
        EXPECT_TRUE(needsUpgrade());
        company.reopen();
        EXPECT_EQ(GSOC_VersionBase(), fileVersion(1, 0));
        EXPECT_EQ(sql("SELECT sum(Chef) + (SELECT count(*) FROM T_PARTI) FROM T_SAL"), "14");
    }

    void expectNew()
    {
        company.reopen();
        EXPECT_FALSE(needsUpgrade());
        EXPECT_EQ(matricules(openFile<TestEmployee>()), QStringList({"A", "C"}));
        EXPECT_EQ(SFINFO(openFile<TestLine>()).used, 0);
    }

    RecordedInteraction user;
    TestCompany company{oldDictionary()};
};

TEST_F(ServerUpgrade, GainsAFileAFieldAndAnIndexAndLeavesTheOtherTablesAlone)
{
    const QString children = "SELECT CAST(CAST('T_ENF' AS regclass) AS oid)";
    const QString untouched = sql(children);
    EXPECT_FALSE(openFile<TestEmployee>());
    EXPECT_TRUE(openFile<TestChild>());

    ASSERT_TRUE(upgrade());
    const auto file = openFile<TestEmployee>();
    ASSERT_TRUE(found(readRecord(file, 3)));
    EXPECT_EQ(std::tuple(file->Matricule.text(), file->Nom.text(), file->Numero.get(),
                         file->Superieur.get(), file->Entree.get(), file->Salaire.get()),
              std::tuple("C", "Un nom de vingt-quat", 3, 7, 0, 1500.0));
    expectNew();
    const auto again = openFile<TestEmployee>();
    EXPECT_EQ(addEmployee(again, "E"), 5u);
    EXPECT_EQ(again->Numero, 5);
    EXPECT_TRUE(written(SCREER(openFile<TestLine>())));
    EXPECT_EQ(sql(children), untouched);
    EXPECT_EQ(sql("SELECT to_regclass('T_PARTI')"), "");
    EXPECT_EQ(user.errors, QStringList());
}

TEST_F(ServerUpgrade, IsRefusedWhenItWouldLoseWork)
{
    {
        ScopedBases otherWorkstation;
        ASSERT_TRUE(openBases(&otherWorkstation, TestCompany::path));
        EXPECT_FALSE(upgrade());
        EXPECT_EQ(TIREX_DernierRetour(), EngineError::OthersConnected);
    }
    sql("UPDATE T_SAL SET Matricule = 'a' WHERE NoEnreg = 3"); // the new index is unique
    EXPECT_FALSE(upgrade());
    EXPECT_EQ(TIREX_DernierRetour(), EngineError::DuplicateKey);
    expectStillOld();
}

TEST_F(ServerUpgrade, DataStepsJoinItsTransaction)
{
    for (const bool kept : {false, true}) {
        Transaction whole;
        ASSERT_TRUE(upgrade());
        const auto file = openFile<TestEmployee>();
        ASSERT_TRUE(found(readRecord(file, 1)));
        file->Nom = "Converti";
        ASSERT_TRUE(written(SMODIFIER(file)));
        if (kept) {
            ASSERT_TRUE(whole.commit());
        } else {
            whole.rollback();
            expectStillOld();
        }
    }
    expectNew();
    EXPECT_EQ(sql("SELECT Nom FROM T_SAL WHERE NoEnreg = 1"), "Converti");
}

TEST_F(ServerUpgrade, AFailureAtAnyStatementLeavesTheOldBase)
{
    EXPECT_GT(failEachWrite(
                  upgrade, [this] { expectStillOld(); }, Writes::Statements),
              30);
    expectNew();
}

TEST_F(ServerUpgrade, AKillAtAnyStatementLeavesTheOldBase)
{
    GSOC_FermeBases();
    const int kills =
        killAtEachWrite([] { return openBases(nullptr, TestCompany::path) && upgrade(); },
                        [this] {
                            company.reopen();
                            expectStillOld();
                            GSOC_FermeBases();
                        },
                        Writes::Statements);
    EXPECT_GT(kills, 30);
    expectNew();
}

} // namespace
} // namespace ravo::test
