// Upgrading a base of an older version, whatever happens meanwhile.
#include "core/database/engine/engine_database.h"
#include "core/database/engine_errors.h"
#include "core/runtime/program.h"
#include "support/core/recorded_interaction.h"
#include "support/core/sandbox.h"
#include "support/database/test_dictionary.h"
#include "support/database/write_faults.h"

namespace ravo::test {
namespace {

// The employee as version 1.0 stored him: other places, other sizes, and one other name.
struct OldEmployee {
    RecordPosition NoEnreg;
    Int32 Numero;
    FixedText<6> Matricule;
    ShortString<23> Nom;
    UInt16 Supprime;
    UInt16 Chef;
    Int32 Salaire;
};

class Upgrade : public testing::Test {
protected:
    Upgrade()
    {
        using enum FieldType;
        static constexpr FieldDescription fields[] = {
            {.name = "Numero", .type = Integer, .offset = 4, .size = 4, .counter = true},
            {"Matricule", Characters, 8, 6},
            {"Nom", String, 14, 24},
            {"Supprime", Code, 38, 2},
            {"Chef", Code, 40, 2},
            {"Salaire", Integer, 42, 4}};
        static constexpr TableDescription table{"F_SAL", "", "", "", 10, 5, sizeof(OldEmployee),
                                                fields,  {}};
        static const TableDescription* tables[] = {&table, &TestChild::table()};
        static const Dictionary old{"VRD1", 1023, fileVersion(1, 0), tables, {}};
        GSOC_FermeBases();
        EXPECT_EQ(EngineDatabase::create(TestCompany::path, old), 0);
        company.reopen();

        const File<OldEmployee> file = openOld();
        for (const char* code : {"A", "B", "C", "D"}) {
            *file = {{}, 0, code, "Un nom de vingt-trois c", 9, 7, 1500};
            EXPECT_TRUE(written(SCREER(file)));
        }
        for (const RecordNumber number : {2, 4})
            EXPECT_TRUE(found(readRecord(file, number)) && written(SDETRUIRE(file)));
    }

    ~Upgrade() override { GSOC_FixeMiseAJour({}); }

    static File<OldEmployee> openOld()
    {
        File<OldEmployee> file;
        EXPECT_TRUE(opened(SOUVRIRSTRUCTURE(file, 10, *databaseOf())));
        return file;
    }
    static bool upgrade() { return GSOC_MetAJourBases(nullptr, allFileTypes, false); }
    static void expectStillOld()
    {
        EXPECT_EQ(GSOC_VersionBase(), fileVersion(1, 0));
        EXPECT_EQ(SFINFO(openOld()).used, 2);
    }

    RecordedInteraction user;
    TestCompany company;
};

TEST_F(Upgrade, KeepsValuesNumbersAndTheHighestEverGiven)
{
    EXPECT_TRUE(needsUpgrade());
    EXPECT_FALSE(openFile<TestEmployee>());
    EXPECT_TRUE(openFile<TestChild>());
    QStringList asked;
    GSOC_FixeMiseAJour(
        [&](Database&, Database&, int structure, const QString& to, const QString& from) {
            asked << QString("%1 %2>%3").arg(structure).arg(from, to);
            return UpgradeStep::NotHandled;
        });

    ASSERT_TRUE(upgrade());
    EXPECT_FALSE(needsUpgrade());
    EXPECT_EQ(asked, QStringList({"10 1.0>2.0", "11 1.0>2.0"}));
    EXPECT_EQ(QDir().entryList({"*.RVB*"}), QStringList({"DEMO.RVB", "DEMO.RVB.lck"}));
    const auto file = openFile<TestEmployee>();
    ASSERT_TRUE(found(readRecord(file, 3)));
    EXPECT_EQ(std::tuple(file->Matricule.text(), file->Nom.text(), file->Numero.get(),
                         file->Superieur.get(), file->Entree.get(), file->Salaire.get()),
              std::tuple("C", "Un nom de vingt-troi", 3, 7, 0, 1500.0));
    EXPECT_EQ(addEmployee(file, "E"), 5u);
    EXPECT_EQ(file->Numero, 5);
}

TEST_F(Upgrade, IsRefusedWhenItWouldLoseWork)
{
    {
        ScopedBases otherWorkstation;
        ASSERT_TRUE(openBases(&otherWorkstation, TestCompany::path));
        EXPECT_FALSE(upgrade());
        EXPECT_EQ(TIREX_DernierRetour(), EngineError::Busy);
    }
    const File<OldEmployee> file = openOld();
    readRecord(file, 3);
    file->Matricule = "a"; // the new version has a unique index on it
    ASSERT_TRUE(written(SMODIFIER(file)));
    EXPECT_FALSE(upgrade());
    EXPECT_EQ(TIREX_DernierRetour(), EngineError::DuplicateKey);
    expectStillOld();
    ScopedBases otherWorkstation;
    EXPECT_TRUE(openBases(&otherWorkstation, TestCompany::path));
}

TEST_F(Upgrade, AFailureAtAnyWriteLeavesTheOldBase)
{
    EXPECT_GT(failEachWrite(upgrade, expectStillOld, Writes::Disk), 10);
    EXPECT_EQ(matricules(openFile<TestEmployee>()), QStringList({"A", "C"}));
}

TEST_F(Upgrade, AKillAtAnyWriteLeavesTheOldBase)
{
    GSOC_FermeBases();
    const int kills =
        killAtEachWrite([] { return openBases(nullptr, TestCompany::path) && upgrade(); },
                        [&] {
                            company.reopen();
                            expectStillOld();
                            GSOC_FermeBases();
                        },
                        Writes::Disk);
    EXPECT_GT(kills, 10);
    company.reopen();
    EXPECT_EQ(matricules(openFile<TestEmployee>()), QStringList({"A", "C"}));
}

TEST_F(Upgrade, AKillJustAfterTheRenameLeavesTheWholeNewBase)
{
    GSOC_FermeBases();
    ASSERT_TRUE(killAtMoment(Moment::AfterReplacement, TestCompany::path,
                             [] { return openBases(nullptr, TestCompany::path) && upgrade(); }));

    company.reopen();
    EXPECT_FALSE(needsUpgrade());
    const auto file = openFile<TestEmployee>();
    EXPECT_EQ(matricules(file), QStringList({"A", "C"}));
    EXPECT_EQ(addEmployee(file, "E"), 5u);
}

TEST_F(Upgrade, LeavesAloneACompanyWhoseNameEndsLikeOurs)
{
    const QString neighbour = userFileTag() + TestCompany::path;
    writeFile(neighbour, "une autre société");
    ASSERT_TRUE(upgrade());
    EXPECT_EQ(contentOf(neighbour), "une autre société");
}

} // namespace
} // namespace ravo::test
