#include "core/session/function_list.h"
#include "core/session/rights_files.h"
#include "core/session/text_file.h"

#include "support/core/sandbox.h"

namespace ravo {
namespace {

class Rights : public testing::Test {
protected:
    KeyedTexts functions = {{"A     ", "Ouvrir;M24600;"},
                            {"B     ", "Salariés;M11700;X;"},
                            {"C     ", "Rubriques;M11900;"}};

    void SetUp() override { install(); }
    void TearDown() override { currentRights() = {}; }

    void install()
    {
        ASSERT_TRUE(writeTextFile(nomListeFonctions(), functions));
        ASSERT_TRUE(UFILED_ChargeListeFonctions());
    }
};

TEST_F(Rights, ANewUserMayOnlyOpenACompany)
{
    EXPECT_FALSE(UFILED_ChargeDroitsUtilisateur("ZOE"));
    ASSERT_TRUE(UFILED_CreeDroitsDefaut("ZOE"));
    EXPECT_EQ(test::contentOf("UTIL/ZOE.CFD"),
              "SGNT2.09  " + QByteArray::fromHex("1860ffff01 b42d000000 7c2e000000"));
    ASSERT_TRUE(UFILED_ChargeDroitsUtilisateur("ZOE"));
    EXPECT_TRUE(UFILED_FonctionAutorisee(24600, TousLesDroits));
    EXPECT_FALSE(UFILED_FonctionAutorisee(11700));
    EXPECT_TRUE(UFILED_FonctionAutorisee(99)); // not listed

    ASSERT_TRUE(UFILED_ChargeDroitsUtilisateur("   "));
    EXPECT_TRUE(UFILED_FonctionAutorisee(11700, TousLesDroits));
}

TEST_F(Rights, AWordIsTestedByBitWholeOrInPart)
{
    currentRights().set(11700, 0xFFFE);
    EXPECT_FALSE(UFILED_FonctionAutorisee(11700, 0));
    EXPECT_TRUE(UFILED_FonctionAutorisee(11700, 15));
    EXPECT_FALSE(UFILED_FonctionAutorisee(11700, 16));
    EXPECT_FALSE(UFILED_FonctionAutorisee(11700, TousLesDroits));
    EXPECT_TRUE(UFILED_FonctionAutorisee(11700, UnDroit));
}

TEST_F(Rights, AnExistingFileFollowsTheFunctionList)
{
    ASSERT_TRUE(writeRights("ZOE", {{{24600, allRights}, {11700, 6}, {11900, allRights}}}));
    functions.erase("C     ");
    functions["B1    "] = "Créer;M11701;LB;P;X;";
    functions["B2    "] = "Supprimer;M11703;LB;";
    functions["B3    "] = "Hiérarchie;M44712;";
    install();
    const RightsTable expected{
        {{24600, allRights}, {11700, 6}, {11701, 6, 1}, {11703, 0, 1}, {44712, 0, 1}}};
    EXPECT_EQ(readRights("ZOE"), expected);

    // A file that was cut opens none of the pages that come with another right.
    test::writeFile("UTIL/ZOE.CFD", "SGNT2.09  ");
    const RightsTable cut = readRights("ZOE").value();
    for (const RightsTable::Entry& entry : cut.entries)
        EXPECT_EQ(entry.rights, noRights) << entry.function;
}

TEST_F(Rights, AnOlderFileIsWidened)
{
    test::writeFile("UTIL/ZOE.CFD", "SGNT2.06  " + QByteArray::fromHex("1860ff01 b42d0500"));
    const RightsTable expected{{{24600, allRights, 1}, {11700, 5}, {11900, 0, 1}}};
    EXPECT_EQ(readRights("ZOE"), expected);

    // The pages of the employee's record were no right yet, unless the file ends before them.
    functions["B3    "] = "Hiérarchie;M44712;";
    functions["B4    "] = "DADS-U;M11780;";
    install();
    for (const auto& [entries, rights] : {std::pair("1860ff01 b42d0500 7c2e0000", allRights),
                                          {"1860ff01 b42d0500", noRights},
                                          {"1860ff01 b42d0500 7c2e", noRights}}) {
        test::writeFile("UTIL/ZOE.CFD", "SGNT2.06  " + QByteArray::fromHex(entries));
        EXPECT_EQ(readRights("ZOE").value().find(44712)->rights, rights) << entries;
    }
}

TEST_F(Rights, ACodeCannotLeaveTheFolder)
{
    EXPECT_FALSE(UFILED_CreeDroitsDefaut("../"));
    EXPECT_FALSE(UFILED_CreeDroitsDefaut("..\\"));
    EXPECT_FALSE(QFile::exists(".CFD"));
}

} // namespace
} // namespace ravo
