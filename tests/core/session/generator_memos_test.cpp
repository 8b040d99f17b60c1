#include "core/runtime/choice_tables.h"
#include "core/session/generator_memos.h"
#include "support/core/sandbox.h"

namespace ravo::test {
namespace {

TEST(GeneratorMemos, TheOlderRecordBecomesTheSettingsAndTheLevelsAreNumbered)
{
    {
        const File<MEMOSGA> memos = UTILGA_OuvreMemosGA(GenreMemo::Reglages);
        ASSERT_TRUE(memos);
        memos->MG_Genre = Byte(GenreMemo::Ancien);
        memos->MG_Contenu.set(77);
        ASSERT_TRUE(written(SMODIFIER(memos)));
    }

    const File<MEMOSGA> memos = UTILGA_OuvreMemosGA(GenreMemo::Reglages);

    EXPECT_TRUE(memos->MG_Contenu.test(77));
    EXPECT_FALSE(UTILGA_PositionneMemosGA(memos, GenreMemo::Ancien));
    ASSERT_TRUE(UTILGA_PositionneMemosGA(memos, GenreMemo::Niveaux));
    ChargeTableCodes(30);
    FixeLibelleCodeTable(30, 16, "Direction");
    UTILGA_LibellesTable30(*memos);
    EXPECT_EQ(LibelleCodeTable(30, 16), "15");
}

} // namespace
} // namespace ravo::test
